/*
 * Ties the options of a design to the sections of its settings file. Most sections are lists of
 * keys bound directly to an option; where a value follows a rule or concerns others, the line goes
 * through a setter instead. Changes are announced to the design's listeners after a section has
 * been read, so that they see its values together. Layers and window have readers of their own,
 * because their lines have no keys. All sections keep references into the design, which therefore
 * has to outlive the settings.
 */
#include "design/settings/settings_sections.h"

#include <array>
#include <cstdio>

#include "design/design.h"
#include "design/file/fields.h"
#include "design/settings/option_setters.h"
#include "design/settings/units.h"

namespace kavit {

namespace {

settings_section_t toolSection(design_t& design) {
  tool_options_t& options = design.options;
  // Passes are stored as the index in the menu, not as a count: 10 passes are written as 6. Spiral
  // vias and routing on a component move are written as they take effect, so an option that is on
  // but not allowed at the moment appears as no.
  return sectionOfLines(
      settings_place_t::tool, ".tool",
      {
          yesNoSetting("vias", options.vias),
          yesNoSetting("contour", options.contour),
          yesNoSetting("errors", options.errors),
          yesNoSetting("pushing", options.pushing),
          yesNoSetting("slide", options.slide),
          yesNoSetting("re-route", options.reroute),
          yesNoSetting("online_drc", options.onlineDrc),
          yesNoSetting("autoneck", options.autoneck),
          yesNoSetting("smoothing", options.smoothing),
          yesNoSetting("move_comp", options.moveComponents),
          integerSetting("effort", options.effort),
          wordSetting("width_type", {"necked", "unnecked", "typed"}, options.widthType),
          lengthSetting("width_val", options.widthValue),
          integerSetting("angle", options.angle),
          integerSetting(
              "undo_limit", [&options] { return options.undoLimit; },
              [&design](int steps) { setUndoLimit(design, steps); }),
          integerSetting(
              "passes", [&design] { return getAutoroutePasses(design); },
              [&design](int index) { setAutoroutePasses(design, index); }),
          yesNoSetting("sameNetChk", options.sameNetCheck),
          lengthSetting("mitreminlen", options.mitreMin),
          lengthSetting("mitremaxlen", options.mitreMax),
          yesNoSetting(
              "spivia", [&design] { return design.options.spiralVias && allowSpivia(design); },
              [&design](bool on) { setSpiviaToggle(design, on); }),
          lengthSetting("spiviaseparation", options.spiralSeparation),
          integerSetting("spiviastartangle", options.spiralStartAngle),
          integerSetting("spiviaincangle", options.spiralAngleStep),
          lengthSetting("spiviaradialinc", options.spiralRadialStep),
          quotedSetting("shield_signal", options.shieldSignal),
          yesNoSetting(
              "route_on_comp_move", [&design] { return getRouteOnMoveToggle(design); },
              [&options](bool on) { options.routeOnComponentMove = on; }),
          yesNoSetting("curved_routes", options.curvedRoutes),
          yesNoSetting("vias_under_smd", options.viasUnderSmd),
      },
      [&design] {
        // Comes after the last line, so that keys of the same section cannot overwrite what the
        // preset sets, whatever their order in the file.
        if (design.options.smoothing) applySmoothingPreset(design.options);
        // One call covers all the lines bound directly to an option, which tell nobody by
        // themselves.
        tellOptionsChanged(design);
      });
}

settings_section_t gridSection(design_t& design) {
  board_rules_t& rules = design.rules;
  display_options_t& display = design.options.display;
  // The track grid goes through its setter, which tells the listeners at once. The final call is
  // needed for the screen grid and the via grid, which are stored without telling anybody.
  return sectionOfLines(
      settings_place_t::grid, ".grid",
      {
          wordSetting("screen_type", {"off", "track_grid", "via_grid", "typed_grid"}, display.grid),
          lengthSetting("screen_typed", display.typedGrid),
          integerSetting(
              "grid_track", [&rules] { return rules.trackGrid; },
              [&design](int grid) { setTrkGrid(design, grid); }),
          integerSetting(
              "grid_via", [&rules] { return rules.viaGrid; },
              [&rules](int grid) {
                // An unusable grid leaves the old one in force. Storing it here avoids setViaGrid,
                // which takes text in the user's units and may show messages while a file is being
                // read.
                if (isUsableGrid(grid)) rules.viaGrid = grid;
              }),
      },
      [&design] { tellGridsChanged(design); });
}

settings_section_t displaySection(design_t& design) {
  display_options_t& display = design.options.display;
  // The option `lock` stands outside the display options but belongs to this section; a running
  // locked_redraw_t learns of it through the call at the end.
  return sectionOfLines(settings_place_t::display, ".display",
                        {
                            yesNoSetting("autopan", display.autopan),
                            yesNoSetting("pinOrder", display.pinOrder),
                            yesNoSetting("pinBranch", display.pinBranch),
                            wordSetting("dynDelay", {"off", "continuous", "click"}, display.dynamicDelay),
                            integerSetting("clearance", display.clearance),
                            yesNoSetting("lock", design.options.lockGraphics),
                        },
                        [&design] { tellOptionsChanged(design); });
}

settings_section_t reportSection(design_t& design) {
  report_options_t& report = design.options.report;
  // A report file named like the design is written as an empty name. When another design reads
  // these settings, its reports are then called after that design and not after the first. The key
  // `clear` is accepted and its value dropped.
  return sectionOfLines(
      settings_place_t::report, ".report",
      {
          yesNoSetting("screen", report.toScreen),
          yesNoSetting("file", report.toFile),
          quotedSetting(  // empty: called like the design, wherever the settings are read
              "filename",
              [&design] { return hasOwnReportFile(design) ? "" : design.options.report.fileName; },
              [&design](const std::string& name) {
                // The name is worked out at the time of reading, from the path the design has
                // then.
                design.options.report.fileName = name.empty() ? ownReportFile(design) : name;
              }),
          yesNoSetting("overwrite", report.overwrite),
          onlyRead(yesNoSetting("clear", {}, [](bool) {})),
      });
}

// --- Layers ---

// From the one that was left first to the current one.
void writeLayers(const layer_table_t& layers, token_file_t& file) {
  // The order matters: readLayers moves each layer to the top as it comes, so the last line
  // written becomes the current layer again.
  for (const layer_t layer : layers.order) {
    std::array<char, 48> line;
    // The longest int takes 11 characters, which makes 42 with the two words, the blanks and the
    // line break, so the buffer holds every line.
    std::snprintf(line.data(), line.size(), "%-3d %-14s %-14s\n", layer,
                  layers[layer].active ? "active" : "inactive",
                  layers[layer].displayed ? "displayed" : "undisplayed");
    tfWriteToken(file, line.data());
  }
}

void readLayers(design_t& design, token_file_t& file) {
  constexpr std::array<tf_keyword_t, 2> ACTIVE = {{{"active", 1}, {"inactive", 0}}};
  constexpr std::array<tf_keyword_t, 2> DISPLAYED = {{{"displayed", 1}, {"undisplayed", 0}}};
  layer_table_t& layers = design.layers;
  bool any = false;
  // The section has no end mark; it is over at the first token that is not an integer.
  while (integerFollows(file)) {
    const int layer = readInteger(file);
    const bool active = tfReadKeyword(file, ACTIVE) != 0, displayed = tfReadKeyword(file, DISPLAYED) != 0;
    // Checked only after both words are consumed, so that a layer the design does not have costs
    // its own line and the next one is still read from its start.
    if (indexLayer(layers, layer) == 0) continue;
    moveLayerToTop(design, layer);
    layers[layer].active = active;
    // An active layer is shown whatever the file says, while an inactive one may be shown or
    // hidden.
    layers[layer].displayed = displayed || active;
    any = true;
  }
  // Without a single known layer nothing has changed, and the listeners need not be called.
  if (!any) return;
  layer_info_t& current = layers[layers.current()];
  // The current layer has to be active and visible, even if its line said otherwise. This waits
  // until after the loop, as each line read makes another layer the current one.
  current.active = current.displayed = true;
  // Done before the listeners are called, so that they do not work with codes of the former state.
  computeLayerCodes(design);
  for (design_events_t* listener : design.listeners) {
    listener->shownLayersChanged();
    listener->currentLayerChanged();
  }
}

settings_section_t layerSection(design_t& design) {
  return {settings_place_t::layer, ".layer",
          [&design](token_file_t& file) { writeLayers(design.layers, file); },
          [&design](token_file_t& file) { readLayers(design, file); }};
}

settings_section_t windowSection(design_t& design) {
  display_options_t& display = design.options.display;
  const auto write = [&display](token_file_t& file) {
    // Four numbers of at most 11 characters, three blanks, the line break and the closing zero
    // make 49, which fits.
    std::array<char, 64> line;
    std::snprintf(line.data(), line.size(), "%d %d %d %d\n", display.windowFrom.x, display.windowFrom.y,
                  display.windowTo.x, display.windowTo.y);
    tfWriteToken(file, line.data());
  };
  const auto read = [&display](token_file_t& file) {
    const auto readPoint = [&] {
      // Variables of one declaration are initialised from left to right, so x is read before y, as
      // they were written.
      const coord_t x = readInteger(file), y = readInteger(file);
      return point_t{x, y};
    };
    display.windowFrom = readPoint();
    display.windowTo = readPoint();
  };
  return {settings_place_t::window, ".window", write, read};
}

// --- Crosstalk ---

// As text, so that they can be read; without a unit in design units.
setting_t spacingSetting(design_t& design, std::string key, spacing_rule_t rule, coord_t& spacing) {
  // Writing takes the value from `spacing`, while reading stores it by `rule`; a caller must pass
  // a pair that names the same option, or the value would move to another one.
  const auto get = [&design, &spacing] {
    const std::string text = formatLengthExact(unitsOfFiles(design), spacing);
    // A single blank stands for a length that has no text in these units; the bare number is
    // written then.
    return text == " " ? std::to_string(spacing) : text;
  };
  return quotedSetting(std::move(key), get, [&design, rule](const std::string& text) {
    // The setter raises the value to the least of the current layer. In a written file .layer
    // stands before .xtalk, so that layer is already restored when this runs. Units of files are
    // used both ways, so the user's display units do not change the meaning.
    setOptimumSpacing(design, rule, toDbUnits(unitsOfFiles(design), text));
  });
}

settings_section_t crosstalkSection(design_t& design) {
  tool_options_t& options = design.options;
  return sectionOfLines(settings_place_t::crosstalk, ".xtalk",
                        {
                            yesNoSetting("xtalkFull", options.crosstalkFull),
                            yesNoSetting("xtalkViol", options.crosstalkViolations),
                            yesNoSetting("xtalkTotal", options.crosstalkTotal),
                            spacingSetting(design, "xtalkOptSpT-T", TRACK_TRACK, options.optimumTrackTrack),
                            spacingSetting(design, "xtalkOptSpT-V", TRACK_VIA, options.optimumTrackVia),
                            spacingSetting(design, "xtalkOptSpT-P", TRACK_PAD, options.optimumTrackPad),
                        });
}

}  // namespace

// The order of these calls does not decide the order in the file, as add() sorts by place.
// Sections of other owners can therefore be added before or after these.
void addDesignSections(settings_t& settings, design_t& design) {
  settings.add(toolSection(design));
  settings.add(gridSection(design));
  settings.add(displaySection(design));
  settings.add(reportSection(design));
  settings.add(layerSection(design));
  settings.add(windowSection(design));
  settings.add(crosstalkSection(design));
}

}  // namespace kavit
