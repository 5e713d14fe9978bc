/*
 * Builds the menus and the icon palette from their resource files, attaches them to the windows
 * and changes single entries later. setMenus stops at the first error, which it logs and returns,
 * so actions are attached only once the top bar is in place. The key of a disabled entry ends in a
 * note on the message line that gives the reason. Changes to an entry finish by handing drawing
 * back to the graphics window.
 */
#include "editor/windows/top_bar.h"

#include <algorithm>

#include "design/design.h"
#include "design/job/apply_delta.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/glue/hooks.h"
#include "editor/peers/peers.h"
#include "editor/windows/installed_files.h"
#include "editor/windows/main_window.h"
#include "editor/windows/message_line.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"
#include "uif/names.h"
#include "uif/uif.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

// In a narrow window the end of a long name gives way to the message line.
size_t roomForLayer() {
  constexpr int CHARACTER = 8, CHARACTERS_OF_OTHERS = 102, LEAST = 8, MOST = 19;
  int width = 0, height = 0;
  UIFgetWindowSize(MAIN_WINDOW, width, height);
  // The clamp also catches a window too narrow for the others: 800 pixels give 100 - 102 = -2 and
  // so 8 characters, 900 give 10, and 1200 are held at 19.
  return static_cast<size_t>(std::clamp(width / CHARACTER - CHARACTERS_OF_OTHERS, LEAST, MOST));
}

const char* whyNothingToUndo(const workspace_t& workspace) {
  // The order of the tests matters. With no steps allowed the other reasons would mislead, and a
  // possible redo shows that steps existed and were taken back. Only after both does a modified
  // design mean that its steps are no longer kept.
  if (workspace.design.options.undoLimit < 1) return "Undo steps is 0: Options > Routing";
  if (workspace.undoStore.canRedo()) return "Nothing more to undo";
  return anyNetOrComponentModified(workspace.design) ? "No more undo steps are kept"
                                                     : "Nothing to undo since open or save";
}

// Why the key of an entry does nothing.
const char* whyDisabled(const editor_t& editor, UIFresourceId_t entry) {
  // Comes first, since the reasons below speak of an open design.
  if (!editor.design.isLoaded()) return "Open a design first";
  // Whatever is neither undo nor redo gets the last reason, so another entry with a disabled key
  // needs a case of its own.
  return entry == TOPBAR_EDIT_UNDO   ? whyNothingToUndo(*editor.workspace)
         : entry == TOPBAR_EDIT_REDO ? "Nothing to redo"
                                     : "Edit > Find begins a search";
}

}  // namespace

int setMenus(editor_t& editor, const std::string& menuFile, UIFresourceId_t menu) {
  if (const int error = loadMenuResource(menuFile)) {
    logPrintf("UIFsetMenuResourceFile FAILED!!! error %d\n", error);
    return error;
  }
  if (const int error = UIFcreateMenuInst(MENU_INSTANCE, menu)) {
    logPrintf("UIFcreateMenuInst(%d) FAILED!!! error %d\n", menu, error);
    return error;
  }
  // Taken out before the menu becomes the top bar, so that these two do not appear in it.
  for (const UIFresourceId_t item : {TOPBAR_EDIT_BAR2, TOPBAR_EDIT_ATTS}) UIFdeleteMenuItem(UIF_NONE, item);
  if (const int error = UIFsetTopBar(MENU_INSTANCE, menu, MAIN_WINDOW)) {
    logPrintf("UIFsetTopBar FAILED!!! error %d\n", error);
    return error;
  }
  UIFsetMenuAction(MENU_INSTANCE, menu, editor.hooks->menuAction());
  // The action holds a reference, so the editor must outlive it. The reason is worked out when the
  // key is pressed and fits the state at that moment.
  UIFsetDisabledKeyAction(
      [&editor](UIFresourceId_t entry) { editor.messageLine->note(whyDisabled(editor, entry)); });
  return UIF_OK;
}

void setMenuItemEnabled(UIFresourceId_t item, bool on) {
  UIFsetMenuItemEnabled(UIF_NONE, item, on);
  selectGraphicsView();
}

void setMenuItemText(UIFresourceId_t item, std::string_view text) {
  // Only the layer's name is cut; one that fits stays whole.
  UIFsetMenuItem(UIF_NONE, item, item == TOPBAR_LAYER_MENU ? text.substr(0, roomForLayer()) : text);
  selectGraphicsView();
}

void addToolbar(editor_t& editor) {
  loadIconResource("kavit/iconsnt.icn");
  // The icons must be loaded by now, as the palette is made from them. A combined editor has a
  // palette of its own.
  UIFcreateIconInst(ICON_PALETTE_ID, CEDiAmCombined(editor) ? PandRPalette : PALETTE);
  editor.application->appFlushInput(UIF_FLUSH_UPDATES);
  UIFshowPalette(GRAPHICS_WINDOW, ICON_PALETTE_ID,
                 environmentVariable("AUTOTEST") ? UIF_PALETTE_LEFT : UIF_PALETTE_TOP);
  const UIFaction_t standard = UIFaction_t::standard();
  UIFaddScrollBars(GRAPHICS_WINDOW, standard, standard, standard, true);
}

}  // namespace kavit::editor
