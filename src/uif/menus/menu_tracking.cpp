/*
 * Turns button, pointer and key events into the opening, closing and choosing of menus. A press
 * pushes a tracking state, which follows the pointer from entry to entry until the release chooses
 * an item or closes the menus. Without a press, the states of bars and panes highlight, scroll and
 * redraw. A choice by pointer or accelerator becomes an event that carries ids, from which
 * uifMenuEvent finds the actions to call. An entry is kept as a view and an index, and its item is
 * looked up anew at each use, because menus can change in between.
 */
#include "uif/menus/menu_tracking.h"

#include <utility>

#include "uif/core/call_frame.h"
#include "uif/input/event_routing.h"
#include "uif/input/pointer.h"
#include "uif/input/state_stack.h"
#include "uif/input/timers.h"
#include "uif/menus/cascade.h"
#include "uif/menus/menu_scrolling.h"
#include "widgets/widgets.h"

namespace kavit::uif {

namespace {

constexpr int SUB_MENU_DELAY = 20;  // hundredths of a second that the pointer rests on an item

// A place in a top bar or a menu pane.
struct entry_t {
  view_id view = 0;
  int index = wgt_menu_hit::outside;  // or another wgt_menu_hit
  friend bool operator==(const entry_t&, const entry_t&) = default;
};

struct {
  // The entry that the pointer was last followed to. Further moves within it do nothing, so it is
  // cleared wherever the same entry must count as new.
  entry_t current;
  bool openingPress = false;  // the button that is down opened a menu, so its click chooses nothing
  // When set, an item that opens a menu is first delivered as a choice itself.
  bool hierarchyEvents = false;
  std::function<void(UIFresourceId_t)> disabledKeyAction;
} tracking;

bool isTopBar(const UIFevent_t& event) {
  return event.recordClass == UIFrecordClass::topBar;
}
bool isMenuPane(const UIFevent_t& event) {
  return event.recordClass == UIFrecordClass::menu;
}

// A top bar is out of play while a pop-up is open.
bool takesPointer(const UIFevent_t& event) {
  return isTopBar(event) ? !openCascade().popup : isMenuPane(event) && openCascade().levelOf(event.stream);
}

entry_t entryUnder(const UIFevent_t& event) {
  if (!takesPointer(event)) return {};
  UIFcacheSelVp(event.stream, true);
  const point_t point{event.x, event.y};
  return {event.stream, isTopBar(event)
                            ? wgtPickTopBarItem(event.stream, point).value_or(wgt_menu_hit::nothing)
                            : wgtPickMenuItem(event.stream, point)};
}

// Null for a frame, a scroll arrow or the message.
UIFmenuItem_t* itemOf(entry_t entry) {
  if (entry.index < 0) return nullptr;
  // A pane's index counts all children, a bar's only those that are no separators. With File, a
  // separator and Edit, index 1 is the separator in a pane but Edit in a bar.
  if (const auto level = openCascade().levelOf(entry.view))
    return openCascade().levels[*level].menu->child(entry.index);
  const UIFmenuItem_t* menu = topBarMenu(windowOfViewport(entry.view));
  const std::vector<UIFmenuItem_t*> items = menu ? topBarItems(*menu) : std::vector<UIFmenuItem_t*>{};
  return entry.index < std::ssize(items) ? items[entry.index] : nullptr;
}

// The level that a menu opened from this entry has.
size_t levelBelow(entry_t entry) {
  const std::optional<size_t> level = openCascade().levelOf(entry.view);
  // An entry of a top bar opens level 0; an item in the pane of level 1 opens level 2.
  return level ? *level + 1 : 0;
}

bool hasItsMenuOpen(entry_t entry) {
  const cascade_t& cascade = openCascade();
  const size_t level = levelBelow(entry);
  // The window is compared too, as the level and the menu alone do not tell from which window's
  // bar it was pulled down.
  return level < cascade.levels.size() && cascade.levels[level].menu == itemOf(entry) &&
         windowAround(entry.view) == windowAround(cascade.topLevel);
}

UIFevent_t choiceOf(const UIFmenuItem_t& item, view_id viewport) {
  const std::optional<popup_t>& popup = openCascade().popup;
  UIFevent_t event =
      UIFfillEvent(UIFrecordClass::window, popup ? popup->window : windowAround(viewport), viewport);
  event.action = UIF_CHOSEN;
  event.menuId = item.menuId;
  event.resId = item.resId;
  event.popUp = false;
  return event;
}

bool opensMenuNow(entry_t entry) {
  const UIFmenuItem_t* item = itemOf(entry);
  // The size test demands that the entry's own pane is the newest: an item of level 0 opens its
  // menu only while exactly one level is open.
  return item && item->enabled && !item->children.empty() && openCascade().levels.size() == levelBelow(entry);
}

bool uifOpenCascade(entry_t entry) {
  if (!opensMenuNow(entry)) return false;
  if (tracking.hierarchyEvents) {
    UIFdeliverEvent(choiceOf(*itemOf(entry), entry.view));
    // The action may have changed any menu.
    if (!opensMenuNow(entry)) return false;
  }
  return levelBelow(entry) == 0 ? pullDownMenu(*itemOf(entry), entry.view) : openSubMenu(*itemOf(entry));
}

// Follows the pointer to another entry. The result is whether that opened a menu.
bool uifTrackMenu(const UIFevent_t& event, bool delayed) {
  const entry_t entry = entryUnder(event);
  const bool nowhere = entry.index == wgt_menu_hit::outside || entry.index == wgt_menu_hit::nothing;
  // Over no entry the open menus and a running delay are left as they are.
  if (nowhere || entry == tracking.current) return false;
  uifCancelDelay();
  // Set before the menus are closed, so a refused closing is not tried again until the pointer
  // reaches another entry.
  tracking.current = entry;
  // The sum is the number of levels to keep. Over an item of level 0 it is 1, or 2 when the item's
  // own menu is already open, which spares that menu from being closed and opened again.
  if (!UIFcloseMenus(levelBelow(entry) + hasItsMenuOpen(entry), false)) return false;

  UIFcacheSelVp(entry.view, true);
  if (isTopBar(event))
    wgtScanTopbar(entry.view, {event.x, event.y});
  else
    wgtTrackMenu(entry.view, {event.x, event.y});
  if (!delayed || isTopBar(event)) return uifOpenCascade(entry);
  // The entry is copied into the timer's function. By the time it runs the menus may have changed,
  // which uifOpenCascade checks for itself.
  uifStartDelay(SUB_MENU_DELAY, [entry] { uifOpenCascade(entry); });
  return false;
}

void beginTracking(bool openingPress) {
  tracking.openingPress = openingPress;
  // A press can come while the state is still pushed, and it must not be pushed twice. The pop-up
  // filter stays off until endMenuTracking turns it on again.
  if (!isStatePushed(state_t::menuTracking)) UIFpushState(state_t::menuTracking);
  uifSetPopupFilter(false);
}

void uifStartMenuTracking(const UIFevent_t& event) {
  if (!eventsEnabled(UIF_MENU_EVENTS)) return;
  // While a pop-up is open a top bar takes no press. Closing the menus may bring the bar back into
  // play, and then the same press goes on to work on it.
  if (!takesPointer(event) && !(UIFcloseMenus(0, false) && takesPointer(event))) return;
  // Without this, a press on the entry last followed would pass for no change and open nothing.
  tracking.current = {};
  beginTracking(uifTrackMenu(event, false));
}

// Of the newest menu; without one, of the top bar.
void clearHighlight(view_id topBar) {
  const std::vector<cascade_t::level_t>& levels = openCascade().levels;
  const view_id view = levels.empty() ? topBar : levels.back().pane;
  // Callers come here after closing menus, so the view they pass may be gone.
  if (!UIFisRegisteredVp(view)) return;
  UIFcacheSelVp(view, true);
  (levels.empty() ? wgtClearTopBarHighlight : wgtClearMenuHighlight)(view);
}

void choose(const UIFmenuItem_t& item, const UIFevent_t& release) {
  const bool enabled = item.isReachable() && !item.isSeparator();
  // A deferable item chosen with the middle button leaves the menus open for another choice.
  const bool keepOpen = item.deferable && (release.modifiers & UIF_MIDDLE_BUTTON);
  // Made before the menus close, because it takes its window from the open pop-up and its viewport
  // from the record of the released pane.
  const UIFevent_t choice = choiceOf(item, topLevelRecord(release.stream)->stream);
  if (!keepOpen && !UIFcloseMenus(0, enabled)) return;
  clearHighlight(release.stream);
  if (enabled) UIFdeliverEvent(choice);
}

int onTrackedRelease(const UIFevent_t& event) {
  // Only a click is held back: it leaves the newly opened menu standing for a later press. A drag
  // from the bar to an item chooses that item on release.
  const bool openingClick = tracking.openingPress && event.action == UIF_CLICK;
  // Read first, as endMenuTracking clears the current entry.
  const view_id lastTracked = tracking.current.view;
  endMenuTracking();
  if (openingClick) return 1;

  const entry_t entry = entryUnder(event);
  const UIFmenuItem_t* item = itemOf(entry);
  // An item with a menu opens it at once, without the rest of the delay. A release on a scroll
  // arrow leaves the menus open; one over nothing closes them.
  if (item && item->children.empty())
    choose(*item, event);
  else if (item)
    uifOpenCascade(entry);
  else if (!isScrollArrow(entry.index) && UIFcloseMenus(0, false))
    clearHighlight(lastTracked);
  return 1;
}

int onTrackedMove(const UIFevent_t& event) {
  uifTrackMenu(event, true);
  // A menu pane's own state scrolls it.
  return !isMenuPane(event);
}

int onTrackedActivate(const UIFevent_t& event) {
  // A value of 0 is taken as the pointer leaving. An older pane keeps its highlight, which marks
  // the item whose menu is open.
  if (event.value || !openCascade().isNewestPane(event.stream)) return 0;
  uifCancelDelay();
  clearHighlight(0);
  // Forgotten, so that coming back to the same item highlights it again and restarts its delay.
  tracking.current = {};
  return 0;
}

// An accelerator was typed while the button is down.
int onChosenMeanwhile(const UIFevent_t&) {
  // The menus and the tracking end here, so the release still to come must not choose as well. The
  // result 0 lets the choice itself go on to its actions.
  UIFcloseMenus(0, true);
  endMenuTracking();
  uifSwallowRelease();
  return 0;
}

// Makes a handler that claims every event of its class, and lets the others pass.
state_handler_t forClass(UIFrecordClass recordClass, void (*work)(const UIFevent_t&)) {
  return [=](const UIFevent_t& event) {
    if (event.recordClass != recordClass) return 0;
    work(event);
    return 1;
  };
}

bool followsIdlePointer() {
  return eventsEnabled(UIF_MENU_EVENTS) && wgtGetGuiStyle() == wgt_gui_style_t::original;
}

void onTopBarMove(const UIFevent_t& event) {
  // While a menu is open the bar's highlight stays as it is, and idle moves leave it alone.
  if (!followsIdlePointer() || !openCascade().levels.empty()) return;
  UIFcacheSelVp(event.stream, true);
  wgtScanTopbar(event.stream, {event.x, event.y});
}

void onTopBarActivate(const UIFevent_t& event) {
  if (!event.value && followsIdlePointer() && openCascade().levels.empty()) clearHighlight(event.stream);
}

void onTopBarUpdate(const UIFevent_t& event) {
  UIFcacheSelVp(event.stream, true);
  wgtRedrawTopBar(event.stream);
}

void onPaneMove(const UIFevent_t& event) {
  if (eventsEnabled(UIF_MENU_EVENTS) && openCascade().isNewestPane(event.stream)) uifMenuMotion(event);
}

void onPaneActivate(const UIFevent_t& event) {
  if (!event.value && followsIdlePointer() && openCascade().isNewestPane(event.stream)) clearHighlight(0);
}

void onPaneKey(const UIFevent_t& event) {
  const std::optional<size_t> level = openCascade().levelOf(event.stream);
  if (!level || !eventsEnabled(UIF_MENU_EVENTS) || entriesScrolledBy(event.character) == 0) return;
  // Menus of deeper levels belong to items of this pane, which scrolling would shift away from
  // beside them. For a pane of level 0 those from level 1 on are closed.
  UIFcloseMenus(*level + 1, true);
  uifMenuScrollKeys(event);
}

// The item's own actions come first, then those of its direct parent, then those of the instance.
// Menus in between are passed over: for an item three levels down, its grandparent's actions are
// not asked.
const action_stack_t& actionsFor(const UIFmenuItem_t& instance, UIFresourceId_t resId) {
  const UIFmenuItem_t* item = UIFfindMenuNode(instance.menuId, resId);
  if (item && !item->actions.empty()) return item->actions;
  if (item && item->parent && !item->parent->actions.empty()) return item->parent->actions;
  return instance.actions;
}

}  // namespace

void defineMenuStates() {
  using enum UIFrecordClass;
  // This also drops the hierarchy setting and the disabled key action, so both have to be set
  // after this call.
  tracking = {};

  state_handlers_t bar;
  bar.mouseDown = forClass(topBar, uifStartMenuTracking);
  bar.move = forClass(topBar, onTopBarMove);
  bar.activate = forClass(topBar, onTopBarActivate);
  bar.update = forClass(topBar, onTopBarUpdate);
  defineState(state_t::topBar, std::move(bar));

  state_handlers_t panes;
  panes.mouseDown = forClass(menu, uifStartMenuTracking);
  panes.move = forClass(menu, onPaneMove);
  panes.activate = forClass(menu, onPaneActivate);
  panes.update = forClass(menu, redrawMenuPane);
  panes.input = forClass(menu, onPaneKey);
  defineState(state_t::menuPanes, std::move(panes));

  state_handlers_t tracked;
  tracked.click = tracked.endDrag = onTrackedRelease;
  tracked.move = onTrackedMove;
  tracked.activate = onTrackedActivate;
  // Keys typed in a pane pass on to the pane's own state, which scrolls by them; others are held
  // back while the button is down.
  tracked.input = [](const UIFevent_t& event) { return !isMenuPane(event); };
  tracked.chosen = onChosenMeanwhile;
  defineState(state_t::menuTracking, std::move(tracked));
}

void trackOpeningPress() {
  tracking.current = {};
  beginTracking(true);
}

void endMenuTracking() {
  // Makes it harmless to call without a press being tracked, or twice.
  if (!isStatePushed(state_t::menuTracking)) return;
  removeState(state_t::menuTracking);
  uifSetPopupFilter(true);
  uifCancelDelay();
  tracking.current = {};
}

void setDisabledKeyAction(std::function<void(UIFresourceId_t)> action) {
  tracking.disabledKeyAction = std::move(action);
}

void setMenuHierarchyEvents(bool on) {
  tracking.hierarchyEvents = on;
}

bool uifAcceleratorKey(view_id viewport, int key) {
  const cascade_t& cascade = openCascade();
  const UIFvpRecord_t* topLevel = topLevelRecord(viewport);
  if (!topLevel) return false;
  const bool poppedUpHere = cascade.popup && cascade.topLevel == topLevel->stream;
  // A pop-up in the same top-level viewport is searched before the window's bar, so its item wins
  // when both have the key.
  const UIFmenuItem_t* item = poppedUpHere ? findAccelerator(*cascade.levels.front().menu, key) : nullptr;
  const UIFmenuItem_t* bar = topBarMenu(windowOfViewport(viewport));
  if (!item && bar) item = findAccelerator(*bar, key);
  if (!item) {
    // A disabled item is reported to its own action, but the key still counts as not taken.
    const UIFmenuItem_t* disabled = bar ? findAccelerator(*bar, key, false) : nullptr;
    if (disabled && tracking.disabledKeyAction) tracking.disabledKeyAction(disabled->resId);
    return false;
  }

  // Made before the menus close, since a pop-up's window can be read only while it is open.
  const UIFevent_t choice = choiceOf(*item, topLevel->stream);
  UIFcloseMenus(0, true);
  UIFrouteEvent(choice);
  return true;
}

int uifMenuEvent(const UIFevent_t& event) {
  // The event holds only ids, so an instance freed since the choice is simply not found, and the
  // result is 0.
  const UIFmenuItem_t* instance = UIFfindMenuInst(event.menuId);
  if (!instance) return 0;
  const action_stack_t& actions = actionsFor(*instance, event.resId);
  if (actions.empty()) return 0;
  trace("\n/* menu event - windowId = %d, menuId = %d, resId = %d */\n", event.id, event.menuId, event.resId);
  const int result = actions.call(event.id, event.menuId, event.resId);
  trace("\n/* menu event - END */\n");
  return result;
}

}  // namespace kavit::uif
