// The menus that are open: a first one that hangs from a top bar or was popped up at a point, and one beside
// another from there on. At most one window has such a cascade.
#pragma once

#include <optional>
#include <vector>

#include "uif/menus/menu_tree.h"
#include "uif/windows/window.h"

namespace kavit::uif {

struct popup_t {
  UIFwindowId_t window = UIF_NONE;
  UIFpoint_t position;
  UIFaction_t cancel;
  int loopId = UIF_NONE;  // of the loop that waits for it
};

struct cascade_t {
  struct level_t {
    UIFmenuItem_t* menu;
    int initial;   // the entry that is highlighted when its pane opens, or -1
    view_id pane;  // 0 while the window under it is redrawn
  };
  std::vector<level_t> levels;  // empty when no menu is open
  view_id topLevel = 0;
  view_id parent = 0;  // of the panes
  std::optional<popup_t> popup;

  // Which level a pane shows.
  std::optional<size_t> levelOf(view_id pane) const;
  bool isNewestPane(view_id pane) const { return !levels.empty() && levels.back().pane == pane; }
};
const cascade_t& openCascade();

// The window around a viewport and the menu of its top bar; null when there is none.
UIFwindow_t* windowOfViewport(view_id viewport);
UIFmenuItem_t* topBarMenu(const UIFwindow_t* window);

// These two need all menus closed. The result is false when no pane could be opened.
bool popUpMenu(UIFmenuItem_t& menu, int initial, const UIFwindow_t& window, popup_t popup);
bool pullDownMenu(UIFmenuItem_t& menu, view_id topBar);
// For an item of the newest level.
bool openSubMenu(UIFmenuItem_t& menu);

// Closes levels until so many are left. Unless forced, the cancel function of a pop-up is asked before its
// first level closes; the result is false when it refuses.
bool UIFcloseMenus(size_t levelsLeft, bool force);
// The levels stay, and get new panes when the cascade is opened again.
void UIFcloseMenuPanes(bool movePointer);
void UIFreopenMenuCascade();

// Keeping the screen up to date: after a menu's items have changed; after one item has, in the same room;
// before an item or an instance goes.
void UIFrebuildMenuViews(const UIFmenuItem_t& menu, bool withDescendants = false);
void UIFrefreshMenuEntry(const UIFmenuItem_t& item);
void UIFcloseMenuViews(const UIFmenuItem_t& node);
void refreshTopBar(const UIFwindow_t& window);

// Takes a menu's or an option list's pane off the screen.
void closeMenuPane(view_id pane, bool movePointer = false);
// Without closing anything: the viewports are gone.
void forgetCascade();

}  // namespace kavit::uif
