/*
 * Points the framework at the installed resource files and makes the dialogues from them. Each
 * dialogue file is loaded just before its dialogue is created, because the framework is told of
 * one dialogue file at a time. The changes to the report and layer dialogues follow that loop,
 * since they address dialogues made in it. The rest places a dialogue inside the graphics window
 * and opens the help.
 */
#include "editor/windows/installed_files.h"

#include "desktop/help_viewer.h"
#include "editor/glue/hooks.h"
#include "editor/windows/main_window.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"
#include "uic/machines/reader.h"
#include "uif/names.h"
#include "uif/uif.h"

namespace kavit::editor {

namespace {

// The file goes without folder and extension, which setResourceFiles adds: "grid" becomes
// "kavit/grid.dlg". The resource is what the dialogue is made from, the id what it is addressed by
// afterwards.
struct installed_dialogue_t {
  const char* file;
  UIFdialogueId_t id;
  UIFresourceId_t resource;
};

constexpr installed_dialogue_t DIALOGUES[] = {
    {"hlpk", KEYHLP_DLG_ID, DLG_KEYHLP},
    {"hlps", SETHLP_DLG_ID, DLG_SETHLP},
    {"type", TYPE_DLG_ID, DLG_TYPE},
    {"nt_sett", SETT_DLG_ID, DLG_SETTINGS},
    {"color", COLOR_DLG_ID, DLG_COLOR},
    {"grid", GRID_DLG_ID, DLG_GRID},
    {"rep", REPORT_DLG_ID, DLG_REP},
    {"via", VIA_DLG_ID, DLG_VIA},
    {"ok", OK_DLG_ID, DLG_OK},
    {"rar", RAR_DLG_ID, DLG_RAR},
    {"hlpe", ERRHLP_DLG_ID, DLG_ERRHLP},
    {"save", SAVE_DLG_ID, SAVE_JOB_YN},
    {"nt_disp", DISP_DLG_ID, DLG_DISPLAY},
    {"units", UNITS_DLG_ID, DLG_UNITS},
    {"dbar", DBAR_DLG_ID, DLG_DBAR},
    {"layer", LAYER_DLG_ID, DLG_LAYER},
    {"pin", PIN_DLG_ID, DLG_PIN},
    {"diffp", DIFFP_DLG_ID, DLG_DIFFP},
    {"signal", SIGNAL_DLG_ID, DLG_SIGNAL},
    {"nt_netst", NETSTAT_DLG_ID, DLG_NETSTAT},
    {"comprep", COMPREP_DLG_ID, DLG_COMPREP},
    {"difflist", DIFFLIST_DLG_ID, DLG_DIFFLIST},
    {"xtalk", XTALK_DLG_ID, DLG_XTALK},
    {"foot", FOOT_DLG_ID, DLG_FOOT},
    {"costs", COSTS_DLG_ID, DLG_COSTS},
    {"stop", STOP_DLG_ID, DLG_STOP},
};

// Hands the result on unchanged, so that the loaders can return it and setResourceFiles can test
// it.
int warnUnlessRead(const std::string& file, int result) {
  if (result != UIF_OK) logPrintf("Warning : cannot read the installed file %s\n", file.c_str());
  return result;
}

// Any number of layers can be active and displayed; one at a time has its bias changed.
void setUpLayerList() {
  const auto selects = [](UIFresourceId_t item, uint32_t how) {
    // Both flags are cleared first, so that a column never ends up with single and multiple
    // selection together.
    UIFunsetDlgAttr(LAYER_DLG_ID, item, UIF_FLAG_SINGLE_SELECT | UIF_FLAG_MULTIPLE_SELECT);
    UIFsetDlgAttr(LAYER_DLG_ID, item, how);
  };
  // The list itself gets neither flag; its columns each have their own.
  selects(DLG_LAYER_LAYER_LIST, 0);
  selects(DLG_LAYER_NUMBER_COL, UIF_FLAG_SINGLE_SELECT);
  selects(DLG_LAYER_ACTIVE_COL, UIF_FLAG_MULTIPLE_SELECT);
  selects(DLG_LAYER_DISPLAYED_COL, UIF_FLAG_MULTIPLE_SELECT);
  selects(DLG_LAYER_BIAS_COL, UIF_FLAG_SINGLE_SELECT);
}

}  // namespace

int loadDialogueResource(const std::string& file) {
  return warnUnlessRead(file, UIFsetDialogueResourceFile(uic::UICfindResourceFile(file)));
}

int loadIconResource(const std::string& file) {
  return warnUnlessRead(file, UIFsetIconResourceFile(uic::UICfindResourceFile(file)));
}

int loadMenuResource(const std::string& file) {
  return warnUnlessRead(file, UIFsetMenuResourceFile(uic::UICfindResourceFile(file)));
}

void setResourceFiles(hooks_t& hooks) {
  const std::string keys = "kavit/keys_nt.key";
  warnUnlessRead(keys, UIFloadKeyDefs(GRAPHICS_WINDOW, keys));
  // A file that cannot be read costs only its own dialogue; the loop goes on with the next.
  for (const installed_dialogue_t& dialogue : DIALOGUES)
    if (loadDialogueResource(std::string("kavit/") + dialogue.file + ".dlg") == UIF_OK)
      hooks.hooksCreateDialogue(dialogue.id, dialogue.resource);
  UIFsetItemVisible(REPORT_DLG_ID, DLG_REP_CHANGE_FILE, true);
  UIFsetItemEnabled(REPORT_DLG_ID, DLG_REP_CHANGE_FILE, true);
  setUpLayerList();
}

void positionDlgTopRight(UIFdialogueId_t dialogue) {
  constexpr int SCROLL_BAR_WIDTH = 18;
  UIFrect_t window, old;
  if (UIFgetWindowDimensions(GRAPHICS_WINDOW, window) != UIF_OK ||
      UIFgetDialogueDimensions(dialogue, old) != UIF_OK)
    return;
  // Both corners belong to the window, hence the added one: from 100 to 1099 is 1000 pixels, less
  // the frame on either side.
  const int width = window.botR.x - window.topL.x + 1 - uifFrameWidths().left - uifFrameWidths().right;
  if (width <= 0) return;
  int screenWidth = 0, screenHeight = 0;
  UIFgetWindowSize(UIF_NONE, screenWidth, screenHeight);

  const point_t size{old.botR.x - old.topL.x, old.botR.y - old.topL.y};
  // The place is found in pixels of the window, then scaled by the screen's width over the
  // window's. With a window of 1000, a dialogue of 300 and a screen of 2000, it is 682 * 2000 /
  // 1000 = 1364. Multiplying first keeps the integer division from losing the ratio.
  const coord_t left = (width - size.x - SCROLL_BAR_WIDTH) * screenWidth / width;
  const UIFrect_t moved{{left, 0}, {left + size.x, size.y}};
  // Only the place changes, as the size is taken from the old corners; a dialogue already there is
  // left alone.
  if (moved != old) UIFsetDialogueDimensions(dialogue, moved);
}

void helpNT() {
  showHelpFile(UIFgetenvPath("vmr_programs") + "/help/kavit.hlp", "Help");
  selectGraphicsView();
}

}  // namespace kavit::editor
