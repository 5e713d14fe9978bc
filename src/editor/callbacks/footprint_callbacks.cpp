// Fan-outs: laying, copying and turning them, their options, and writing them to a file.
#include <algorithm>
#include <fstream>

#include "design/file/fields.h"
#include "design/settings/option_setters.h"
#include "design/settings/units.h"
#include "editor/callbacks/slices.h"
#include "editor/callbacks/tool_step.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/glue/hooks.h"
#include "editor/windows/message_line.h"
#include "reports/report_file.h"
#include "runtime/files/file_names.h"
#include "runtime/files/files.h"
#include "tools/fanout/fan_out.h"
#include "tools/fanout/fanout_edit.h"
#include "tools/fanout/footprint_capture.h"
#include "tools/fanout/footprint_file.h"
#include "tools/why_unchanged.h"
#include "uic/interpreter.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

using options_t = footprint_options_t;
using text_t = const std::string&;

// --- On the board ---

constexpr tool_t FAN_OUT{"Fan Out", workpieces::PAD,
                         [](workspace_t& same) { return routeFootprints(same.design, same.footprints); },
                         "no open pad"};
constexpr tool_t COPY_FANOUT{"Copy Fan-out", workpieces::PAD_WITH_FANOUT,
                             [](workspace_t& same) { return copyFootprints(same.design, same.footprints); },
                             "no other pad lacks one"};

template <fanout_transform_t How>
left_over_t transformFanouts(workspace_t& same) {
  return transformFootprints(same.design, same.footprints, How);
}
constexpr const char* SAME_FANOUT = "it would stay the same";
constexpr tool_t ROTATE_FANOUT{"Rotate Fan-out", workpieces::PAD_WITH_FANOUT,
                               transformFanouts<fanout_transform_t::rotate>, SAME_FANOUT};
constexpr tool_t MIRROR_FANOUT{"Mirror Fan-out", workpieces::PAD_WITH_FANOUT,
                               transformFanouts<fanout_transform_t::mirror>, SAME_FANOUT};
constexpr tool_t FLIP_FANOUT{"Flip Fan-out", workpieces::PAD_WITH_FANOUT,
                             transformFanouts<fanout_transform_t::flip>, SAME_FANOUT};

// --- In files ---

bool holdsOtherThanFootprints(const std::string& path) {
  std::string first;
  return std::ifstream(path) >> first && first != FOOTPRINT_FILE_MARK;
}

// A macro means to write, or does not hold the command. Only older ones hold the answer.
bool mayReplace(editor_t& editor, const std::string& path) {
  uic::interpreter_t& interpreter = *editor.interpreter;
  const bool isInMacro = editor.options.endAfterMacro || interpreter.UICinEventMacro();
  if (isInMacro && interpreter.macros().nextEntry().find("OK_DLG_ID") == std::string::npos) return true;
  bool isWanted = false;
  editor.hooks->askNext(baseName(path) + " exists. Replace it?");
  interpreter.macroLog().pauseRecording(true);
  interpreter.UICdoModalArgs("overDlg", isWanted);
  interpreter.macroLog().pauseRecording(false);
  if (!isWanted) interpreter.macroLog().dropRecord();
  return isWanted;
}

void footwriteTree(editor_t& editor, workspace_t& workspace) {
  const std::string path = workspace.footprints.outName;
  std::string reason = whyNotToWrite(path, workspace.design);
  if (reason.empty() && holdsOtherThanFootprints(path)) reason = " holds no footprints.";
  if (!reason.empty()) {
    editor.application->hasFailed = true;
    return editor.hooks->hooksWarningShow(path + reason);
  }
  if (writeFootprints(workspace.design, workspace.footprints, [&] { return mayReplace(editor, path); }))
    editor.messageLine->note("Saved " + baseName(path) + ". Fan Out reads it now");
}

// --- Options ---

void setLength(coord_t& length, const char* name, const design_t& design, text_t text) {
  const coord_t typed = toDbUnits(design.rules.units, text);
  length = std::clamp(typed, 0, MAX_LENGTH);
  tellIfBent(design, name, typed, length);
}

// An empty text or 0 is any layer.
void setLayer(layer_t& layer, const char* name, const design_t& design, text_t text) {
  const double typed = leadingNumber(text);
  layer = 0;
  if (typed == 0) return;
  layer = static_cast<layer_t>(std::clamp<double>(typed, design.layers.first, design.layers.last));
  tellIfBent(name, typed, layer, std::to_string(layer));
}

}  // namespace

uic::slice_t footprintCallbacks() {
  return {
      {"footTree", runTool<FAN_OUT>},
      {"footcopyTree", runTool<COPY_FANOUT>},
      {"footrotTree", runTool<ROTATE_FANOUT>},
      {"footmirTree", runTool<MIRROR_FANOUT>},
      {"footflipTree", runTool<FLIP_FANOUT>},
      {"footwriteTree", footwriteTree},

      {"getFootFileName", [](options_t& options) { return options.fileName; }},
      {"setFootFileName",
       [](application_t& application, options_t& options, text_t name) {
         options.storeFootFileName(name);
         if (!name.empty() && !fileExists(name)) application.hasFailed = true;
       }},
      {"getFootOutName", [](options_t& options) { return options.outName; }},
      {"setFootOutName", [](options_t& options, text_t name) { options.outName = name; }},
      {"getFootViaName", [](options_t& options) { return options.viaName; }},
      {"setFootViaName", [](options_t& options, text_t name) { options.viaName = name; }},
      {"getFootLength1", [](options_t& options) { return options.lengthText(options.length1); }},
      {"setFootLength1", [](options_t& options, const design_t& design,
                            text_t text) { setLength(options.length1, "The length", design, text); }},
      {"getFootLength2", [](options_t& options) { return options.lengthText(options.length2); }},
      {"setFootLength2",
       [](options_t& options, const design_t& design, text_t text) {
         setLength(options.length2, "The length of every other pad", design, text);
       }},
      {"getFootLayer1", [](options_t& options) { return options_t::layerText(options.layer1); }},
      {"setFootLayer1", [](options_t& options, const design_t& design,
                           text_t text) { setLayer(options.layer1, "The first layer", design, text); }},
      {"getFootLayer2", [](options_t& options) { return options_t::layerText(options.layer2); }},
      {"setFootLayer2", [](options_t& options, const design_t& design,
                           text_t text) { setLayer(options.layer2, "The last layer", design, text); }},
      {"getFootAbsInc", [](options_t& options) { return options.lengthBetweenCentres; }},
      {"setFootAbsInc", [](options_t& options, bool on) { options.lengthBetweenCentres = on; }},
      {"getFootGridUn", [](options_t& options) { return options.viasOffGrid; }},
      {"setFootGridUn", [](options_t& options, bool on) { options.viasOffGrid = on; }},
  };
}

}  // namespace kavit::editor
