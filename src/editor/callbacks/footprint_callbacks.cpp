// Fan-outs: their options, and writing them to a file.
#include <algorithm>

#include "design/file/fields.h"
#include "design/settings/option_setters.h"
#include "design/settings/units.h"
#include "editor/callbacks/slices.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/glue/hooks.h"
#include "editor/glue/user.h"
#include "editor/windows/message_line.h"
#include "runtime/files/file_names.h"
#include "runtime/files/files.h"
#include "tools/fanout/footprint_capture.h"
#include "uic/interpreter.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

using options_t = footprint_options_t;
using text_t = const std::string&;

// A macro has the answer only if the question came when it was recorded.
bool mayWrite(editor_t& editor, const std::string& question) {
  const std::string next = editor.interpreter->macros().nextEntry();
  if (!next.empty() && next.find("OK_DLG_ID") == std::string::npos && !editor.options.endAfterMacro)
    return editor.application->askInMacro([&] { return editor.user->askYesOrNo(question); });
  bool isWanted = false;
  editor.hooks->askNext(question);
  editor.interpreter->UICdoModalArgs("overDlg", isWanted);
  return isWanted;
}

void footwriteTree(editor_t& editor, workspace_t& workspace) {
  const std::string path = workspace.footprints.outName, file = baseName(path);
  const bool isChosen = workspace.footprints.isOutNameChosen;
  const bool isWritten = writeFootprints(workspace.design, workspace.footprints, [&] {
    return mayWrite(editor, fileExists(path) ? (isChosen ? file : path) + " exists. Replace it?"
                                             : "The name came with the board. Write to " + path + "?");
  });
  if (isWritten) editor.messageLine->note("Saved " + file);
}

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
      {"footwriteTree", footwriteTree},

      {"getFootFileName", [](options_t& options) { return options.fileName; }},
      {"setFootFileName", uic::method<&options_t::storeFootFileName>},
      {"getFootOutName", [](options_t& options) { return options.outName; }},
      {"setFootOutName",
       [](options_t& options, text_t name) {
         options.outName = name;
         options.isOutNameChosen = true;
       }},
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
