/*
 * Applies the user's choices to a design where a plain assignment would not do: values are clamped
 * or raised to the design's rules, menu indices are translated, and the user is told when another
 * value counts than was typed. Setters store the result first and then call the design's listeners
 * where these have to follow, so a listener finds the new value. Text is converted with the units
 * of the design before it is checked. The settings sections use the same setters, so values from a
 * file keep to the same rules.
 */
#include "design/settings/option_setters.h"

#include <algorithm>
#include <array>

#include "design/design.h"
#include "design/file/fields.h"
#include "design/settings/units.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/files/file_names.h"
#include "runtime/files/files.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

constexpr std::array PASS_COUNTS = {1, 2, 3, 4, 5, 10, 20, 50, 100, 99999};

// Returns a reference, so that callers can change the option in place. Every rule other than
// TRACK_PAD and TRACK_VIA falls to the track to track spacing.
coord_t& optimumSpacing(tool_options_t& options, spacing_rule_t rule) {
  return rule == TRACK_PAD   ? options.optimumTrackPad
         : rule == TRACK_VIA ? options.optimumTrackVia
                             : options.optimumTrackTrack;
}

coord_t leastOptimumSpacing(const design_t& design, spacing_rule_t rule) {
  const size_t layer = design.layers.current();
  // The larger of the design's two values on the current layer, so the result depends on which
  // layer is current at the time of the call.
  return std::max(design.spacing.minimum[rule][layer], design.spacing.optimum[rule][layer]);
}

}  // namespace

void tellOptionsChanged(design_t& design) {
  for (design_events_t* listener : design.listeners) listener->optionsChanged();
}

void tellGridsChanged(design_t& design) {
  for (design_events_t* listener : design.listeners) listener->gridsChanged();
}

std::string ownReportFile(const design_t& design) {
  return withoutExtension(design.path);
}

bool hasOwnReportFile(const design_t& design) {
  // Links are resolved on both sides, so two spellings of one file count as the same.
  return withoutLinks(design.options.report.fileName) == withoutLinks(ownReportFile(design));
}

void resetToolOptions(design_t& design) {
  tool_options_t options;
  // Everything starts from its default except the base part, which is carried over from the
  // options in use.
  static_cast<lasting_options_t&>(options) = design.options;
  options.display.typedGrid = design.rules.systemGrid;
  options.report.fileName = ownReportFile(design);
  for (const spacing_rule_t rule : {TRACK_PAD, TRACK_VIA, TRACK_TRACK})
    if (coord_t& spacing = optimumSpacing(options, rule); spacing > 0)
      spacing = std::max(spacing, leastOptimumSpacing(design, rule));
  // Assigned into the existing object, so references to its members, such as those held by the
  // settings sections, stay valid.
  design.options = std::move(options);
  tellOptionsChanged(design);
}

void setWidthLen(design_t& design, std::string_view text) {
  design.options.widthValue = std::max(toDbUnits(design.rules.units, text), design.rules.minimumWidth);
  for (design_events_t* listener : design.listeners) listener->layersChanged();
}

void setAngleToggle(design_t& design, int choice) {
  constexpr std::array ANGLES = {0, 0, 45, 90};
  // Choices 0 and 1 give 0, 2 gives 45 and 3 gives 90; 60 is taken as degrees, and 120 is cut to
  // 90.
  design.options.angle = choice < 0    ? 0
                         : choice <= 3 ? ANGLES[static_cast<size_t>(choice)]
                                       : std::min(choice, 90);
}

int getAngleToggle(const design_t& design) {
  return design.options.angle == 45 ? 2 : design.options.angle == 90 ? 3 : 1;
}

void setAutoroutePasses(design_t& design, int index) {
  const int last = static_cast<int>(PASS_COUNTS.size());
  // The index counts from 1 and is clamped first: 6 gives 10 passes, 0 gives 1, and 42 gives the
  // last entry, 99999.
  design.options.passes = PASS_COUNTS[static_cast<size_t>(std::clamp(index, 1, last) - 1)];
}

int getAutoroutePasses(const design_t& design) {
  const auto found = std::ranges::find(PASS_COUNTS, design.options.passes);
  // A count that is not in the menu is shown as its first entry.
  return found == PASS_COUNTS.end() ? 1 : static_cast<int>(found - PASS_COUNTS.begin()) + 1;
}

void setUndoLimit(design_t& design, int steps) {
  design.options.undoLimit = steps;
  tellOptionsChanged(design);
}

job_type_t jobType(const design_t& design) {
  switch (design.description.board.designType) {
    case design_type_t::hybrid:
      return job_type_t::hybrid;
    case design_type_t::mcm:
      return job_type_t::mcm;
    case design_type_t::unknown:
      // The program's own option decides only when the design does not name its type.
      return programOptions().jobType;
    default:
      return job_type_t::pcb;
  }
}

bool allowSpivia(const design_t& design) {
  return design.rules.blindVias && jobType(design) != job_type_t::pcb;
}

void setSpiviaToggle(design_t& design, bool on) {
  // Switching on is silently refused when the design does not allow it, while switching off works
  // in any case.
  design.options.spiralVias = on && allowSpivia(design);
}

bool getRouteOnMoveToggle(const design_t& design) {
  return design.options.routeOnComponentMove && design.options.combined;
}

void tellIfBent(std::string_view name, double typed, double taken, const std::string& takenText) {
  if (typed == taken) return;
  // A typed value above the taken one was cut down from a maximum; one below it was raised to a
  // minimum.
  const int number = typed > taken ? 9250018 : 9250017;
  const std::string reason = MIOgetMessage(
      number, typed > taken ? "Value is above expected maximum." : "Value is below expected minimum.");
  userInterface().showMessage(message_kind_t::warning, number,
                              reason + '\n' + std::string(name) + " is now " + takenText + ".");
}

void tellIfBent(const design_t& design, std::string_view name, coord_t typed, coord_t taken) {
  const display_units_t& units = design.rules.units;
  tellIfBent(name, typed, taken, formatLengthExact(units, taken) + ' ' + units.name);
}

bool isUsableGrid(coord_t grid) {
  return grid > 0 && grid <= MAX_LENGTH;
}

void setTrkGrid(design_t& design, coord_t grid) {
  if (!isUsableGrid(grid)) return;
  design.rules.trackGrid = grid;
  tellGridsChanged(design);
}

void setViaGrid(design_t& design, std::string_view text) {
  board_rules_t& rules = design.rules;
  const coord_t grid = toDbUnits(rules.units, text);
  // The old grid stays in force, and the message names it as the value that counts.
  if (!isUsableGrid(grid)) return tellIfBent(design, "The via grid", grid, rules.viaGrid);
  rules.viaGrid = grid;
  tellGridsChanged(design);
  // Only a warning, since the grid is already stored: a via grid of 125 over a track grid of 50
  // leaves 25 and is reported.
  if (rules.trackGrid > 0 && grid % rules.trackGrid != 0)
    showMessage(9250067, "Via grid not multiple of routing grid.");
}

coord_t screenGrid(const design_t& design) {
  switch (design.options.display.grid) {
    case screen_grid_t::off:
      return 0;
    case screen_grid_t::track:
      return design.rules.trackGrid;
    case screen_grid_t::via:
      return design.rules.viaGrid;
    default:
      return design.options.display.typedGrid;
  }
}

void setOptimumSpacing(design_t& design, spacing_rule_t rule, std::string_view text) {
  setOptimumSpacing(design, rule, toDbUnits(design.rules.units, text));
}

void setOptimumSpacing(design_t& design, spacing_rule_t rule, coord_t length) {
  coord_t& spacing = optimumSpacing(design.options, rule);
  // Along a chain of pushed tracks the spacings add up, and their sum must remain a coordinate.
  constexpr coord_t ONE_INCH = 2'540'000;
  // A length of 5,000,000 becomes 2,540,000 and a negative one 0; either is reported by tellIfBent
  // before the minimum is looked at.
  spacing = std::clamp(length, 0, ONE_INCH);
  tellIfBent(design, "The optimum spacing", length, spacing);
  const coord_t minimum = leastOptimumSpacing(design, rule);
  // Zero means no optimum spacing and must not be raised. With a minimum of 200, a request of 100
  // becomes 200 and gets the message for its rule.
  if (spacing == 0 || spacing >= minimum) return;
  spacing = minimum;
  if (rule == TRACK_PAD)
    showMessage(9250076, "Requested track to pad space less than defined minimum.");
  else if (rule == TRACK_VIA)
    showMessage(9250075, "Requested track to via space less than defined minimum.");
  else
    showMessage(9250074, "Requested track to track space less than defined minimum.");
}

}  // namespace kavit
