// Fan-outs: their options and commands.
#include "editor/callbacks/slices.h"
#include "editor/editor.h"
#include "tools/fanout/fan_out.h"
#include "tools/fanout/fanout_edit.h"
#include "tools/fanout/footprint_capture.h"
#include "uic/interpreter.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

using options_t = footprint_options_t;
using text_t = const std::string&;

void footwriteTree(editor_t& editor, workspace_t& workspace) {
  writeFootprints(workspace.design, workspace.footprints, [&editor] {
    bool overwrite = false;
    editor.interpreter->UICdoModalArgs("overDlg", overwrite);
    return overwrite;
  });
}

void footTree(workspace_t& workspace) {
  workspace.run("footprints", [&] { routeFootprints(workspace.design, workspace.footprints); });
}

void footcopyTree(workspace_t& workspace) {
  workspace.run("foot copy", [&] { copyFootprints(workspace.design, workspace.footprints); });
}

void transform(workspace_t& workspace, const char* step, fanout_transform_t how) {
  workspace.run(step, [&] { transformFootprints(workspace.design, workspace.footprints, how); });
}

}  // namespace

uic::slice_t footprintCallbacks() {
  using enum fanout_transform_t;
  return {
      {"footTree", footTree},
      {"footwriteTree", footwriteTree},
      {"footcopyTree", footcopyTree},
      {"footrotTree", [](workspace_t& workspace) { transform(workspace, "foot rotate", rotate); }},
      {"footmirTree", [](workspace_t& workspace) { transform(workspace, "foot mirror", mirror); }},
      {"footflipTree", [](workspace_t& workspace) { transform(workspace, "foot flip", flip); }},

      {"getFootFileName", [](options_t& options) { return options.fileName; }},
      {"setFootFileName", uic::method<&options_t::storeFootFileName>},
      {"getFootOutName", [](options_t& options) { return options.outName; }},
      {"setFootOutName", [](options_t& options, text_t name) { options.outName = name; }},
      {"getFootViaName", [](options_t& options) { return options.viaName; }},
      {"setFootViaName", [](options_t& options, text_t name) { options.viaName = name; }},
      {"getFootLength1", [](options_t& options) { return options.lengthText(options.length1); }},
      {"setFootLength1",
       [](options_t& options, text_t text) { options.length1 = options.lengthOfText(text); }},
      {"getFootLength2", [](options_t& options) { return options.lengthText(options.length2); }},
      {"setFootLength2",
       [](options_t& options, text_t text) { options.length2 = options.lengthOfText(text); }},
      {"getFootLayer1", [](options_t& options) { return options_t::layerText(options.layer1); }},
      {"setFootLayer1",
       [](options_t& options, text_t text) { options.layer1 = options_t::layerOfText(text); }},
      {"getFootLayer2", [](options_t& options) { return options_t::layerText(options.layer2); }},
      {"setFootLayer2",
       [](options_t& options, text_t text) { options.layer2 = options_t::layerOfText(text); }},
      {"getFootAbsInc", [](options_t& options) { return options.lengthBetweenCentres; }},
      {"setFootAbsInc", [](options_t& options, bool on) { options.lengthBetweenCentres = on; }},
      {"getFootGridUn", [](options_t& options) { return options.viasOffGrid; }},
      {"setFootGridUn", [](options_t& options, bool on) { options.viasOffGrid = on; }},
  };
}

}  // namespace kavit::editor
