/*
 * Opens, places, closes and redraws the chain of open menus, which is kept in one shared state,
 * shownCascade. Opening pushes a level for a node of the menu tree, finds its place, and then
 * creates, registers and builds a pane. Closing pops levels from the newest back; when none is
 * left, the state is reset and a loop that waits for a modal pop-up ends. Panes may go while the
 * levels stay, so that a redraw can build them again. Levels point into the menu tree, so the
 * views of a node must be closed before it is freed.
 */
#include "uif/menus/cascade.h"

#include <algorithm>
#include <utility>

#include "device/device.h"
#include "uif/core/selection.h"
#include "uif/core/viewport_records.h"
#include "uif/input/event_loop.h"
#include "uif/input/focus.h"
#include "widgets/widgets.h"

namespace kavit::uif {

namespace {

cascade_t shownCascade;

view_id topBarOf(const UIFwindow_t* window) {
  return window && window->extension ? window->extension->topBar : 0;
}

// The index among topBarItems, which need not equal position(). An item that is not among them
// gets the number of items, which is where topBarLines puts the message. The item must have a
// parent.
int topBarEntryOf(const UIFmenuItem_t& item) {
  const std::vector<UIFmenuItem_t*> items = topBarItems(*item.parent);
  return static_cast<int>(std::ranges::find(items, &item) - items.begin());
}

// The first level hangs from its top bar entry or stands at the pop-up's point. A later one stands
// beside its item in the pane before it, so that pane must be open already. A pop-up whose window
// has gone has no place.
std::optional<wgt_menu_place_t> placeOf(size_t level) {
  const UIFmenuItem_t& menu = *shownCascade.levels[level].menu;
  if (level > 0) return wgtPlaceMenuBesideItem(shownCascade.levels[level - 1].pane, menu.position());
  if (!shownCascade.popup)
    return wgtPlaceMenuBelowTopBar(topBarOf(windowOfViewport(shownCascade.topLevel)), topBarEntryOf(menu));
  const UIFwindow_t* window = UIFfindWindow(shownCascade.popup->window);
  if (!window || !window->viewport) return std::nullopt;
  return wgtPlaceMenuAtPoint(window->viewport, shownCascade.popup->position, shownCascade.levels[0].initial);
}

bool openPane(size_t level) {
  const std::optional<wgt_menu_place_t> place = placeOf(level);
  const view_id pane = place ? wgtCreateMenuPane(shownCascade.parent, *place) : 0;
  if (!pane) return false;
  const UIFmenuItem_t& menu = *shownCascade.levels[level].menu;
  // Stored before the menu is built, since the menu callbacks look the pane up among the levels
  // and take one not found there for an option list. It also lets openLevel close the pane when
  // building fails.
  shownCascade.levels[level].pane = pane;
  UIFregisterVp(pane, UIFrecordClass::menu, menu.menuId, menu.resId);
  UIFcacheSelVp(pane, true);
  return wgtBuildMenu(pane);
}

bool openLevel(UIFmenuItem_t& menu, int initial) {
  shownCascade.levels.push_back({&menu, initial, 0});
  if (openPane(shownCascade.levels.size() - 1)) return true;
  UIFcloseMenus(shownCascade.levels.size() - 1, true);
  return false;
}

void clearTopBarHighlight() {
  const view_id topBar = topBarOf(windowOfViewport(shownCascade.topLevel));
  if (!topBar) return;
  UIFcacheSelVp(topBar, true);
  wgtClearTopBarHighlight(topBar);
}

bool popupMayClose() {
  if (!shownCascade.popup || !shownCascade.popup->cancel) return true;
  // A copy, because the cancel function may close or replace the cascade while it runs.
  const popup_t popup = *shownCascade.popup;
  const UIFmenuItem_t& menu = *shownCascade.levels.front().menu;
  return popup.cancel(popup.window, menu.menuId, menu.resId) != 0;
}

// Titles follow the pointer and thumbs the view, also while a menu lies over them and keeps their old pixels.
std::vector<view_id> barsUnder(view_id pane) {
  const auto placeOf = [](view_id viewport) {
    box_t box;
    vgetWindowExtent(viewport, EXTENT_OUTER, box.ll, box.ur);
    return box;
  };
  std::vector<view_id> bars;
  for (const view_id stream : registeredViewports()) {
    const UIFrecordClass kind = UIFfindVpRecord(stream)->recordClass;
    if ((kind == UIFrecordClass::titleBar || kind == UIFrecordClass::scrollBar) &&
        topLevelRecord(stream) == topLevelRecord(pane) && boxesOverlap(placeOf(stream), placeOf(pane)))
      bars.push_back(stream);
  }
  return bars;
}

// The top-level windows whose top bar shows the menu, or with `orBelow` also one below it.
std::vector<UIFwindow_t*> windowsShowing(const UIFmenuItem_t& menu, bool orBelow) {
  std::vector<UIFwindow_t*> windows;
  for (const UIFwindowId_t id : topLevelWindows()) {
    const UIFmenuItem_t* shown = topBarMenu(UIFfindWindow(id));
    if (shown == &menu || (shown && orBelow && shown->isWithin(menu))) windows.push_back(UIFfindWindow(id));
  }
  return windows;
}

}  // namespace

std::optional<size_t> cascade_t::levelOf(view_id pane) const {
  const auto found = std::ranges::find(levels, pane, &level_t::pane);
  if (found == levels.end()) return std::nullopt;
  return found - levels.begin();
}

const cascade_t& openCascade() {
  return shownCascade;
}

UIFwindow_t* windowOfViewport(view_id viewport) {
  return UIFfindWindow(windowAround(viewport));
}

UIFmenuItem_t* topBarMenu(const UIFwindow_t* window) {
  if (!window || !window->extension) return nullptr;
  return UIFfindMenuNode(window->extension->topBarMenuId, window->extension->topBarResId);
}

bool popUpMenu(UIFmenuItem_t& menu, int initial, const UIFwindow_t& window, popup_t popup) {
  int kind = UIF_NONE;
  UIFgetWindowAttr(window.id, UIF_ATTR_KIND, kind);
  // The record is used without a test, so the viewport must be registered; popUp makes sure of it
  // with openedWindow.
  shownCascade.topLevel = topLevelRecord(window.viewport)->stream;
  shownCascade.parent = kind != UIF_NONE ? window.viewport : shownCascade.topLevel;
  shownCascade.popup = std::move(popup);
  return openLevel(menu, initial);
}

bool pullDownMenu(UIFmenuItem_t& menu, view_id topBar) {
  // No popup is set here. An empty one marks the cascade as hanging from a top bar, so none may be
  // left over from before.
  shownCascade.parent = shownCascade.topLevel = topLevelRecord(topBar)->stream;
  return openLevel(menu, -1);
}

bool openSubMenu(UIFmenuItem_t& menu) {
  return openLevel(menu, -1);
}

bool UIFcloseMenus(size_t levelsLeft, bool force) {
  if (shownCascade.levels.size() <= levelsLeft) return true;
  if (levelsLeft == 0 && !force && !popupMayClose()) return false;
  // The size is read anew on each turn, since the cancel function may have closed levels itself.
  while (shownCascade.levels.size() > levelsLeft) {
    const view_id pane = shownCascade.levels.back().pane;
    shownCascade.levels.pop_back();
    if (pane) closeMenuPane(pane);
  }
  if (shownCascade.levels.empty()) {
    // Needs topLevel, which forgetCascade resets.
    clearTopBarHighlight();
    forgetCascade();
  } else if (const view_id pane = shownCascade.levels.back().pane) {
    UIFcacheSelVp(pane, true);
    wgtClearMenuHighlight(pane);
  }
  return true;
}

void UIFcloseMenuPanes(bool movePointer) {
  // From the newest pane back: with three levels the index runs 2, 1, 0. The bound is tested again
  // in case closing a pane has removed levels, and a pane is set to 0 before it is closed.
  for (size_t level = shownCascade.levels.size(); level-- > 0;)
    if (level < shownCascade.levels.size() && shownCascade.levels[level].pane)
      closeMenuPane(std::exchange(shownCascade.levels[level].pane, 0), movePointer);
}

void UIFreopenMenuCascade() {
  std::vector<cascade_t::level_t>& levels = shownCascade.levels;
  for (size_t level = 0; level < levels.size(); ++level) {
    if (levels[level].pane) continue;
    // A pop-up keeps the entry by which it was placed.
    const bool placedByEntry = level == 0 && shownCascade.popup;
    // If the second level shows the item at position 4, the first opens with entry 4 highlighted.
    // The newest level has no successor and gets -1.
    if (!placedByEntry)
      levels[level].initial = level + 1 < levels.size() ? levels[level + 1].menu->position() : -1;
    // A failure drops this level and those after it, which also ends the loop.
    if (!openPane(level)) UIFcloseMenus(level, true);
  }
}

void refreshTopBar(const UIFwindow_t& window) {
  const view_id topBar = topBarOf(&window);
  if (!topBar) return;
  UIFcacheSelVp(topBar, true);
  wgtRefreshTopBar(topBar);
}

void UIFrebuildMenuViews(const UIFmenuItem_t& menu, bool withDescendants) {
  for (const UIFwindow_t* window : windowsShowing(menu, withDescendants)) refreshTopBar(*window);
  const auto first = std::ranges::find_if(shownCascade.levels, [&](const cascade_t::level_t& level) {
    return level.menu == &menu || (withDescendants && level.menu->isWithin(menu));
  });
  // A pane that is closed for a redraw needs nothing now, since reopening it builds its lines from
  // the changed tree.
  if (first == shownCascade.levels.end() || !first->pane) return;
  if (first + 1 == shownCascade.levels.end()) {
    UIFcacheSelVp(first->pane, true);
    return wgtRebuildMenu(first->pane);
  }
  // The menus beside it may have to move, and keep pixels of it that no longer hold.
  UIFcloseMenuPanes(false);
  UIFreopenMenuCascade();
}

void UIFrefreshMenuEntry(const UIFmenuItem_t& item) {
  if (!item.parent) return;
  for (const UIFwindow_t* window : windowsShowing(*item.parent, false))
    if (const view_id topBar = topBarOf(window); topBar && !item.isSeparator()) {
      UIFcacheSelVp(topBar, true);
      wgtResetTopBarItem(topBar, topBarEntryOf(item));
    }
  for (const cascade_t::level_t& level : shownCascade.levels)
    if (level.menu == item.parent && level.pane) {
      UIFcacheSelVp(level.pane, true);
      wgtRefreshMenuItem(level.pane, item.position());
    }
}

void UIFcloseMenuViews(const UIFmenuItem_t& node) {
  const auto first = std::ranges::find_if(shownCascade.levels,
                                          [&](const auto& level) { return level.menu->isWithin(node); });
  // Without a match this is the full number of levels, and UIFcloseMenus does nothing.
  UIFcloseMenus(first - shownCascade.levels.begin(), true);
  for (UIFwindow_t* window : windowsShowing(node, true)) {
    window->extension->topBarMenuId = window->extension->topBarResId = UIF_NONE;
    refreshTopBar(*window);
  }
}

void closeMenuPane(view_id pane, bool movePointer) {
  // Found while the pane still has a record and an extent to compare with; their redraw is
  // requested once it has gone.
  const std::vector<view_id> bars = barsUnder(pane);
  detachViewport(pane);
  wgtCloseMenu(pane, movePointer, true);
  UIFinvalidateVpCache();
  std::ranges::for_each(bars, UIFrequestRedraw);
}

void forgetCascade() {
  // The state is emptied first, so that whatever runs once the loop ends finds no open menu.
  const cascade_t closed = std::exchange(shownCascade, {});
  if (!closed.popup || closed.popup->loopId == UIF_NONE) return;
  UIFendLoop(closed.popup->loopId);
}

}  // namespace kavit::uif
