// The getters and setters of what the user chooses: tool options, display, reports, units, grids and costs.
// Whoever shows or works with an option hears of a change from the design.
#include <algorithm>
#include <array>
#include <limits>
#include <type_traits>

#include "design/file/fields.h"
#include "design/settings/option_setters.h"
#include "design/settings/units.h"
#include "editor/callbacks/slices.h"
#include "editor/editor.h"
#include "router/costs/cost_section.h"
#include "runtime/text/constant_text.h"
#include "runtime/text/formatted.h"
#include "runtime/text/line_tokens.h"
#include "uic/interpreter.h"
#include "uic/macros/macro_log.h"
#include "uif/names.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

using tools = tool_options_t;

// A getter and its setter travel together, so that an option cannot be listed with only one half.
struct option_t {
  uic::UICcallbackEntry getter, setter;
};

// Flattens the pairs into the table the interpreter takes, getter before setter: three options
// become six rows.
uic::slice_t rowsOf(std::initializer_list<option_t> options) {
  uic::slice_t rows;
  for (const option_t& option : options) rows.insert(rows.end(), {option.getter, option.setter});
  return rows;
}

// --- Where an option is kept: a place is a function from the workspace to the variable ---

template <auto Member>
auto& tool(workspace_t& workspace) {
  // Returns a reference, so one place serves both reading and writing; get and set below are built
  // on that, and a place that returned a copy would break set.
  return workspace.design.options.*Member;
}
template <auto Member>
auto& display(workspace_t& workspace) {
  return workspace.design.options.display.*Member;
}
template <auto Member>
auto& report(workspace_t& workspace) {
  return workspace.design.options.report.*Member;
}
// Units are part of the design's rules, not of its options, yet they are reached through the same
// kind of place, so the generic getters and setters work on them unchanged.
template <auto Member>
auto& unit(workspace_t& workspace) {
  return workspace.design.rules.units.*Member;
}
template <auto Member>
auto& debug(workspace_t& workspace) {
  return workspace.debug.*Member;
}

// The type of the variable behind a place without its reference, found without calling the place.
template <auto Place>
using value_at_t = std::remove_reference_t<decltype(Place(std::declval<workspace_t&>()))>;

// Hands out a copy, so the caller cannot alter the option past set and its notification.
template <auto Place>
value_at_t<Place> get(workspace_t& workspace) {
  return Place(workspace);
}

// The common way to change an option: store the value, then tell those who depend on it. Code that
// writes to a place directly has to see to the notification itself.
template <auto Place>
void set(workspace_t& workspace, value_at_t<Place> value) {
  // Setting the value an option already has tells nobody, which spares listeners the work when a
  // dialogue writes back all its fields.
  if (Place(workspace) == value) return;
  Place(workspace) = std::move(value);
  // Listeners are told after the new value is in place, as they may read it from the design.
  tellOptionsChanged(workspace.design);
}

// --- The forms in which options are handed to and fro ---

template <auto Place>
option_t plain(const char* getter, const char* setter) {
  return {{getter, get<Place>}, {setter, set<Place>}};
}

// The text is in the display units of the design, so the same stored length reads differently
// after a change of unit.
template <auto Place>
void getLength(workspace_t& workspace, std::string& text) {
  text = formatLengthExact(workspace.design.rules.units, Place(workspace));
}

// A text in display units. None of these is negative: the settings file would not be read again.
template <auto Place, constant_text_t Name>
void setLength(workspace_t& workspace, std::string_view text) {
  const coord_t typed = toDbUnits(workspace.design.rules.units, text);
  // Typed values are limited in database units, after the conversion: -5 becomes 0, and what lies
  // beyond MAX_LENGTH becomes MAX_LENGTH.
  const coord_t taken = std::clamp(typed, 0, MAX_LENGTH);
  set<Place>(workspace, taken);
  // Both values are passed on, what was asked for and what was stored, so the user can be told
  // when they differ.
  tellIfBent(workspace.design, Name.text, typed, taken);
}

// Name is the phrase with which a message refers to the option, hence the wording as the start of
// a sentence.
template <auto Place, constant_text_t Name>
option_t length(const char* getter, const char* setter) {
  return {{getter, getLength<Place>}, {setter, setLength<Place, Name>}};
}

// The limits are applied while the number is still a double, because converting a double outside
// the range of int is undefined. Fractions are cut towards zero: "12.7" gives 12, and "1e12" gives
// the largest int.
int wholeNumber(std::string_view text) {
  using limits = std::numeric_limits<int>;
  return static_cast<int>(std::clamp<double>(leadingNumber(text), limits::min(), limits::max()));
}

// Angles are handed over as text but kept as whole numbers, with no conversion of units and no
// reduction to a full turn.
template <auto Place>
option_t degrees(const char* getter, const char* setter) {
  return {
      {getter, [](workspace_t& workspace, std::string& text) { text = std::to_string(Place(workspace)); }},
      {setter,
       [](workspace_t& workspace, std::string_view text) { set<Place>(workspace, wholeNumber(text)); }}};
}

// The number of an enumerator. What names none counts as the last.
template <auto Place, value_at_t<Place> Last>
void setChoice(workspace_t& workspace, int choice) {
  // Works for enumerations that count from 0 without gaps, with Last as their highest enumerator.
  // If Last is number 3, then 2 is taken as it is, while -1 and 7 both become 3. Adding an
  // enumerator at the end means changing Last where it is named.
  const bool exists = choice >= 0 && choice <= static_cast<int>(Last);
  set<Place>(workspace, exists ? static_cast<value_at_t<Place>>(choice) : Last);
}
template <auto Place>
int getChoice(workspace_t& workspace) {
  return static_cast<int>(Place(workspace));
}

// One of three radio buttons: switching it off chooses nothing.
template <width_type_t Type>
option_t widthType(const char* getter, const char* setter) {
  return {{getter, [](const design_t& design, bool& on) { on = design.options.widthType == Type; }},
          {setter, [](workspace_t& workspace, bool on) {
             // A click on a radio button switches one on and another off. Ignoring the off makes
             // the result the same in whichever order the two calls arrive.
             if (on) set<tool<&tools::widthType>>(workspace, Type);
           }}};
}

// The getter reads through Member and the setter writes through Rule, so both arguments have to
// name the same spacing; the compiler does not check that they match.
template <auto Member, spacing_rule_t Rule>
option_t optimumSpacing(const char* getter, const char* setter) {
  return {{getter,
           [](const design_t& design) { return formatLength(design.rules.units, design.options.*Member); }},
          {setter, [](design_t& design, std::string_view text) { setOptimumSpacing(design, Rule, text); }}};
}

template <constant_text_t Key>
option_t cost(const char* getter, const char* setter) {
  return {{getter, [](router_t& router) { return costText(router.settings, Key.text); }},
          {setter, [](router_t& router, std::string_view text) {
             // The text is passed on unparsed under the key of the cost. Unlike set, this tells of
             // a change each time, also when the cost stays the same.
             setCost(router.settings, Key.text, text);
             tellOptionsChanged(router.design);
           }}};
}

// Serves the track, via and system grid alike, since all three are lengths in the design's rules.
template <auto Member>
std::string getGrid(const design_t& design) {
  return formatLengthExact(design.rules.units, design.rules.*Member);
}

// --- Options with a rule of their own ---

void setScreenGridType(workspace_t& workspace, int type) {
  // A number outside the enumeration selects the typed grid. set tells only of a changed option,
  // whereas the grid listeners are told on every call.
  setChoice<display<&display_options_t::grid>, screen_grid_t::typed>(workspace, type);
  tellGridsChanged(workspace.design);
}

std::string getScreenGridTyped(const design_t& design) {
  return formatLengthExact(design.rules.units, design.options.display.typedGrid);
}

void setTrackGrid(design_t& design, std::string_view text) {
  const coord_t grid = toDbUnits(design.rules.units, text);
  // The rules are read again after the call, so the message compares what was typed with the grid
  // that was really taken.
  setTrkGrid(design, grid);
  tellIfBent(design, "The track grid", grid, design.rules.trackGrid);
}

void setScreenGridTyped(design_t& design, std::string_view text) {
  const coord_t grid = toDbUnits(design.rules.units, text);
  coord_t& typed = design.options.display.typedGrid;
  // Zero is accepted although it is not put to isUsableGrid. Another unusable grid leaves the
  // stored one as it was, and the message receives the typed value beside the one that stays in
  // force.
  if (grid != 0 && !isUsableGrid(grid)) return tellIfBent(design, "The screen grid", grid, typed);
  typed = grid;
  tellGridsChanged(design);
}

// The radio buttons of the debug dialogue, in the order of router_stop_t.
constexpr UIFresourceId_t FIRST_STOP_BUTTON = DLG_DBAR_EDGE_RAD;

// Works only while the buttons have consecutive resource numbers in the order of the enumeration:
// stop number 2 gives the second number after FIRST_STOP_BUTTON.
uic::resource_id_t getNextbrkResId(workspace_t& workspace) {
  return FIRST_STOP_BUTTON + getChoice<debug<&debug_settings_t::stop>>(workspace);
}

// The reverse of getNextbrkResId. A button outside the group, below the first or past the last,
// counts as none.
void setNextbrkResId(workspace_t& workspace, uic::resource_id_t button) {
  setChoice<debug<&debug_settings_t::stop>, router_stop_t::none>(workspace, button - FIRST_STOP_BUTTON);
}

// --- The routing dialogue ---

void unpack(const route_options_t& options, std::array<bool*, 5> flags, int& effort) {
  // The flags come as pointers to the caller's separate arguments, so their order in the braces
  // decides which option goes where: a receives flags[0] and e receives flags[4].
  for (size_t i = 0; i < flags.size(); ++i) *flags[i] = options.flags[i];
  effort = options.effort;
}

void getRouteops(const workspace_t& workspace, bool& a, bool& b, bool& c, bool& d, bool& e, int& effort) {
  unpack(workspace.routeDialogue.options, {&a, &b, &c, &d, &e}, effort);
}

// Has the same form as getRouteops, so a dialogue can be filled by either, but the values are the
// fixed set for smoothing and need no workspace.
void getSmoothops(bool& a, bool& b, bool& c, bool& d, bool& e, int& effort) {
  unpack(SMOOTHING_OPTIONS, {&a, &b, &c, &d, &e}, effort);
}

// Replaces only the options held for the routing dialogue; the design's own options stay untouched
// and no listener is told.
void setRouteops(workspace_t& workspace, bool a, bool b, bool c, bool d, bool e, int effort) {
  workspace.routeDialogue.options = {{a, b, c, d, e}, effort};
}

void discardRouteops(workspace_t& workspace) {
  workspace.routeDialogue.discardRouteops(workspace.design.options);
  // The design's options were passed to the discard, so the listeners hear of it here, once it is
  // done.
  tellOptionsChanged(workspace.design);
}

// --- What was chosen ---

std::string unitText(const display_units_t& units) {
  // Nine significant digits are enough to get the same float back from the text. The name comes
  // last, after one space, so it may itself contain spaces. A metric unit with factor 0.5, 3
  // decimals and the name mm gives "1 0.5 3 mm".
  return formatted("%d %.9g %d ", units.metric, units.factor, units.decimals) + units.name;
}

display_units_t unitIn(std::string_view text) {
  // Each call takes the next word off the front of text, so the three calls below have to keep the
  // order in which unitText wrote the numbers.
  const auto number = [&text] { return leadingNumber(uifReadWord(text).value_or("")); };
  display_units_t units;
  units.metric = number() != 0;
  units.factor = static_cast<float>(number());
  units.decimals = static_cast<int>(number());
  // After three words the text starts with the separating space, which is dropped here. The
  // minimum covers a text that is already used up, where substr with a start of 1 would throw.
  units.name = text.substr(std::min<size_t>(text.size(), 1));
  return units;
}

// All that an options dialogue can change and a save would keep.
std::string getChoices(const workspace_t& workspace) {
  // The parts are joined without separators because the result is only compared as a whole and not
  // read back. A new choice that a dialogue can change has to be added here, or noteChoices will
  // miss it.
  const design_t& design = workspace.design;
  std::string letters;
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer)
    letters += design.layers[layer].letter;
  return workspace.settings.text(false) + unitText(design.rules.units) + letters +
         (design.routingArea ? design.routingArea->name : "");
}

// What was only tried and put back is no change.
void noteChoices(workspace_t& workspace, const std::string& before) {
  settings_t& settings = workspace.settings;
  // While nothing is marked as changed, the state before the dialogue equals the saved one and
  // becomes the yardstick; afterwards that yardstick stays. Going from A to B marks a change, and
  // a later dialogue going from B to A still compares with A and clears the mark.
  if (!settings.changed) settings.asSaved = before;
  settings.changed = getChoices(workspace) != settings.asSaved;
}

// Clearing the yardstick matters when changed is true: getChoices is not empty, as it contains the
// unit's numbers, so noteChoices keeps reporting a change until this is called with false.
void setSettingsChanged(workspace_t& workspace, bool changed) {
  workspace.settings.changed = changed;
  workspace.settings.asSaved.clear();
}

// A macro has the lengths that were typed in the unit of then, so it gets that one back while a dialogue is
// open. `own` is what the user has now, or empty.
void useRecordedUnit(uic::macro_log_t& log, design_t& design, std::string& own) {
  display_units_t& units = design.rules.units;
  // Call this when the dialogue opens, and hand the same string to useOwnUnit when it closes. The
  // user's unit survives only in that string meanwhile.
  own = unitText(units);
  std::string recorded = own;
  // The log gets the user's unit and may put the recorded one in its place; whether it did is seen
  // by comparing the texts.
  log.settle(recorded);
  // An empty string tells useOwnUnit that there is nothing to restore.
  if (recorded == own)
    own.clear();
  else
    units = unitIn(recorded);
}

void useOwnUnit(design_t& design, const std::string& own) {
  // The unit is assigned directly here, as in useRecordedUnit, so the temporary exchange does not
  // go out as a change of options.
  if (!own.empty()) design.rules.units = unitIn(own);
}

// Spreads the result of whichList over three separate flags, since the caller takes its answers
// through arguments.
void findList(int item, int first, int second, int third, bool& inFirst, bool& inSecond, bool& inThird) {
  const in_lists_t found = whichList(item, first, second, third);
  inFirst = found.first;
  inSecond = found.second;
  inThird = found.third;
}

}  // namespace

// An option that is merely stored uses one of the general forms. Those with a rule of their own
// name a function on one or both sides; the undo limit, for example, is read plainly but set
// through setUndoLimit.
uic::slice_t toolOptionCallbacks() {
  return rowsOf({
      plain<tool<&tools::vias>>("getViaToggle", "setViaToggle"),
      plain<tool<&tools::contour>>("getContourToggle", "setContourToggle"),
      plain<tool<&tools::errors>>("getErrorToggle", "setErrorToggle"),
      plain<tool<&tools::pushing>>("getBhoundToggle", "setBhoundToggle"),
      plain<tool<&tools::slide>>("getSlideToggle", "setSlideToggle"),
      plain<tool<&tools::reroute>>("getRerouteToggle", "setRerouteToggle"),
      plain<tool<&tools::onlineDrc>>("getDrcToggle", "setDrcToggle"),
      plain<tool<&tools::smoothing>>("getSmoothingToggle", "setSmoothingToggle"),
      plain<tool<&tools::moveComponents>>("getMoveCompToggle", "setMoveCompToggle"),
      plain<tool<&tools::effort>>("getEffortToggle", "setEffortToggle"),
      plain<tool<&tools::sameNetCheck>>("getSameNetCheck", "setSameNetCheck"),
      plain<tool<&tools::shieldSignal>>("getShieldSignal", "setShieldSignal"),
      plain<tool<&tools::curvedRoutes>>("getCurvedRoutes", "setCurvedRoutes"),
      plain<tool<&tools::viasUnderSmd>>("getViaUnderSMDToggle", "setViaUnderSMDToggle"),
      {{"getAngleToggle", getAngleToggle}, {"setAngleToggle", setAngleToggle}},
      {{"getAutoroutePasses", getAutoroutePasses}, {"setAutoroutePasses", setAutoroutePasses}},
      {{"getUndoLimit", get<tool<&tools::undoLimit>>}, {"setUndoLimit", setUndoLimit}},
      {{"getRouteOnMoveToggle", getRouteOnMoveToggle},
       {"setRouteOnMoveToggle", set<tool<&tools::routeOnComponentMove>>}},

      widthType<width_type_t::necked>("getWidthNecked", "setWidthNecked"),
      widthType<width_type_t::unnecked>("getWidthUnecked", "setWidthUnecked"),
      widthType<width_type_t::typed>("getWidthType", "setWidthType"),
      {{"getWidthLen", getLength<tool<&tools::widthValue>>}, {"setWidthLen", setWidthLen}},
      length<tool<&tools::mitreMin>, "The shortest mitre">("getMitreMinLen", "setMitreMinLen"),
      length<tool<&tools::mitreMax>, "The longest mitre">("getMitreMaxLen", "setMitreMaxLen"),

      {{"getSpiviaToggle",
        [](const design_t& design) { return design.options.spiralVias && allowSpivia(design); }},
       {"setSpiviaToggle", setSpiviaToggle}},
      length<tool<&tools::spiralSeparation>, "The separation">("getSpiviaSeparation", "setSpiviaSeparation"),
      length<tool<&tools::spiralRadialStep>, "The radius step">("getSpiviaRadialInc", "setSpiviaRadialInc"),
      degrees<tool<&tools::spiralStartAngle>>("getSpiviaStartAngle", "setSpiviaStartAngle"),
      degrees<tool<&tools::spiralAngleStep>>("getSpiviaIncAngle", "setSpiviaIncAngle"),

      optimumSpacing<&tools::optimumTrackTrack, TRACK_TRACK>("getOptSpTTT", "setOptSpTTT"),
      optimumSpacing<&tools::optimumTrackVia, TRACK_VIA>("getOptSpTTV", "setOptSpTTV"),
      optimumSpacing<&tools::optimumTrackPad, TRACK_PAD>("getOptSpTTP", "setOptSpTTP"),
  });
}

// The keys in angle brackets are those under which the router's settings keep the costs, so they
// have to match the cost section letter by letter. Callback names may differ from them freely.
uic::slice_t routerOptionCallbacks() {
  return rowsOf({
      cost<"wrong_way.cost">("getWrongWayCost", "setWrongWayCost"),
      cost<"unblay">("getUnbiasCost", "setUnbiasCost"),
      cost<"atblay">("getAntiCost", "setAntiCost"),
      cost<"via.base">("getViaBaseCost", "setViaBaseCost"),
      cost<"via.smoothing">("getViaSmooCost", "setViaSmooCost"),
      cost<"via.pp">("getViaPowpCost", "setViaPowpCost"),
      cost<"err.base">("getErrBase", "setErrBase"),
      cost<"preroute">("getPrerouteCost", "setPrerouteCost"),
      cost<"via.errfact">("getViaErrFact", "setViaErrFact"),

      {{"getRouteops", getRouteops}, {"setRouteops", setRouteops}},
      {{"getNextbrkResId", getNextbrkResId}, {"setNextbrkResId", setNextbrkResId}},
      plain<debug<&debug_settings_t::showFlood>>("getShowFlood", "setShowFlood"),
      plain<debug<&debug_settings_t::floodDelay>>("getFloodDelay", "setFloodDelay"),
  });
}

uic::slice_t displayOptionCallbacks() {
  using shown = display_options_t;
  using units = display_units_t;
  // The clearance, the lengths' name and decimals, and the report options need no conversion, so
  // the plain form hands them over in the type in which they are stored.
  return rowsOf({
      plain<display<&shown::autopan>>("getAutoPanToggle", "setAutoPanToggle"),
      plain<display<&shown::pinOrder>>("getPinOrderToggle", "setPinOrderToggle"),
      plain<display<&shown::pinBranch>>("getPinBranchToggle", "setPinBranchToggle"),
      plain<display<&shown::clearance>>("getOversizeFactor", "setOversizeFactor"),
      plain<tool<&tools::lockGraphics>>("getLockGraphics", "setLockGraphics"),
      {{"getDynDelayToggle", getChoice<display<&shown::dynamicDelay>>},
       {"setDynDelayToggle", setChoice<display<&shown::dynamicDelay>, dynamic_delay_t::click>}},

      {{"getTrkGrid", getGrid<&board_rules_t::trackGrid>}, {"setTrkGrid", setTrackGrid}},
      {{"getViaGrid", getGrid<&board_rules_t::viaGrid>}, {"setViaGrid", setViaGrid}},
      {{"getScreenGridType", getChoice<display<&shown::grid>>}, {"setScreenGridType", setScreenGridType}},
      {{"getScreenGridTyped", getScreenGridTyped}, {"setScreenGridTyped", setScreenGridTyped}},

      plain<unit<&units::name>>("getLengthName", "setLengthName"),
      plain<unit<&units::decimals>>("getLengthDp", "setLengthDp"),
      // State machines rely on the getter telling whether the unit is imperial.
      {{"getLengthMetric",
        [](const design_t& design, int& imperial) { imperial = !design.rules.units.metric; }},
       {"setLengthMetric", set<unit<&units::metric>>}},
      {{"getLengthFactor", [](const design_t& design) -> double { return design.rules.units.factor; }},
       {"setLengthFactor",
        [](workspace_t& workspace, double factor) {
          // The interface works with double and the unit keeps a float. Narrowing first lets set
          // compare float with float, so handing back what the getter gave is recognised as no
          // change.
          set<unit<&units::factor>>(workspace, static_cast<float>(factor));
        }}},

      plain<report<&report_options_t::toScreen>>("getReportToScreen", "setReportToScreen"),
      plain<report<&report_options_t::toFile>>("getReportToFile", "setReportToFile"),
      plain<report<&report_options_t::fileName>>("getReportFilename", "setReportFilename"),
      plain<report<&report_options_t::overwrite>>("getReportOverwrite", "setReportOverwrite"),
      plain<tool<&tools::crosstalkFull>>("getFullXtalkFlag", "setFullXtalkFlag"),
      plain<tool<&tools::crosstalkViolations>>("getViolXtalkFlag", "setViolXtalkFlag"),
      plain<tool<&tools::crosstalkTotal>>("getTotalXtalkFlag", "setTotalXtalkFlag"),
  });
}

uic::slice_t optionDialogueCallbacks() {
  // Entries without a counterpart: they open, close or check a dialogue. The routing dialogue is
  // filled by initRouteops and put back by discardRouteops, with getRouteops and setRouteops
  // working on its copy in between.
  return {
      {"setSettingsChanged", setSettingsChanged},
      {"getChoices", getChoices},
      {"noteChoices", noteChoices},
      {"confirmReportFile",
       [](editor_t& editor, workspace_t& workspace, const std::string& name, bool replacesText, bool& valid) {
         // A macro has nobody to answer a question, so the user is asked only when text would be
         // replaced and no macro is running.
         const bool asks = replacesText && !editor.interpreter->UICinEventMacro();
         // An input already found invalid stays so, and the short circuit keeps the file from
         // being looked at or asked about in that case.
         valid = valid && workspace.reporter.confirmFile(name, asks);
       }},
      {"useRecordedUnit", useRecordedUnit},
      {"useOwnUnit", useOwnUnit},
      {"getWidthButton",
       [](const design_t& design, int& type) { type = static_cast<int>(design.options.widthType); }},
      {"allowSpivia", allowSpivia},
      {"getSysGrid", getGrid<&board_rules_t::systemGrid>},
      {"screenGrid", [](const design_t& design) -> long { return screenGrid(design); }},
      {"initRouteops",
       [](workspace_t& workspace) { workspace.routeDialogue.initRouteops(workspace.design.options); }},
      {"discardRouteops", discardRouteops},
      {"getSmoothops", getSmoothops},
      {"whichList", findList},
  };
}

}  // namespace kavit::editor
