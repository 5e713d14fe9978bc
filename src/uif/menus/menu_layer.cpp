/*
 * Joins the menus to the widgets, the core and the viewport classes. startMenus installs callbacks
 * that give the widgets their lines from the menu tree on demand, hooks through which the core
 * asks about open menus and closes them, and handlers that fill in menu events. Several hooks
 * first test whether the open cascade belongs to the top-level window concerned. At quitting, open
 * menus close before the windows go, and the trees and resources are freed after that.
 */
#include "uif/menus/menu_layer.h"

#include <utility>

#include "uif/core/layers.h"
#include "uif/core/viewport_records.h"
#include "uif/menus/cascade.h"
#include "uif/menus/menu_resources.h"
#include "uif/menus/menu_tracking.h"
#include "uif/menus/option_menus.h"
#include "uif/windows/top_bar.h"
#include "widgets/widgets.h"

namespace kavit::uif {

namespace {

constexpr int MOST_ENTRIES_SHOWN = 256;

// Null for the pane of an option list.
const cascade_t::level_t* levelShownIn(view_id pane) {
  // The result points into the cascade's levels and holds until a level is opened or closed.
  const std::optional<size_t> level = openCascade().levelOf(pane);
  return level ? &openCascade().levels[*level] : nullptr;
}

std::vector<wgt_menu_entry_t> topBarLines(view_id topBar) {
  const UIFwindow_t* window = windowOfViewport(topBar);
  std::vector<wgt_menu_entry_t> lines;
  if (const UIFmenuItem_t* menu = topBarMenu(window))
    for (const UIFmenuItem_t* item : topBarItems(*menu))
      lines.push_back({item->text, item->isReachable(), !item->isReachable()});
  // The message follows the items: with three of them it is entry 3, the index that redrawMessage
  // works out.
  if (window) lines.push_back({.text = messageEntry(*window), .enabled = false, .isMessage = true});
  return lines;
}

void redrawMessage(const UIFwindow_t& window) {
  const view_id topBar = window.extension ? window.extension->topBar : 0;
  if (!topBar) return;
  const UIFmenuItem_t* menu = topBarMenu(&window);
  UIFcacheSelVp(topBar, true);
  wgtResetTopBarItem(topBar, menu ? static_cast<int>(topBarItems(*menu).size()) : 0);
}

void connectWidgets() {
  wgtSetMenuOptions({.shownLimit = MOST_ENTRIES_SHOWN, .cursorReturn = false, .pickDisabled = true});
  wgtSetMenuCallbacks({[](view_id pane) {
                         const cascade_t::level_t* level = levelShownIn(pane);
                         return level ? menuLines(*level->menu) : optionMenuLines();
                       },
                       [](view_id pane) {
                         const cascade_t::level_t* level = levelShownIn(pane);
                         return level ? level->initial : UIFoptionMenuInitial();
                       }});
  wgtSetTopBarPickDisabled(true);
  wgtSetTopBarCallback(topBarLines);
}

bool hasOpenMenus(view_id viewport) {
  const UIFvpRecord_t* topLevel = topLevelRecord(viewport);
  return topLevel && !openCascade().levels.empty() && openCascade().topLevel == topLevel->stream;
}

// Events of a top bar or a menu pane are those of the window that shows or popped up the menu.
void fillMenuEvent(UIFevent_t& event, int) {
  const cascade_t& cascade = openCascade();
  // The use of levels.front() below relies on hasOpenMenus, which is false for an empty cascade.
  const bool poppedUp = cascade.popup && hasOpenMenus(event.stream);
  const UIFmenuItem_t* menu =
      poppedUp ? cascade.levels.front().menu : topBarMenu(windowOfViewport(event.stream));
  const UIFvpRecord_t* record = UIFfindVpRecord(event.stream);
  event.id = poppedUp ? cascade.popup->window : windowAround(event.stream);
  event.menuId = menu ? menu->menuId : UIF_NONE;
  // Taken from the record of the pane or bar itself, so an event in a submenu's pane has the resId
  // of that submenu, while menuId is that of the instance.
  event.resId = record ? record->argument : UIF_NONE;
}

void defineClasses() {
  viewport_class_t handlers;
  handlers.fillEvent = fillMenuEvent;
  defineViewportClass(UIFrecordClass::menu, handlers);
  // Added after the class of the panes has been defined, so that the top bar alone gets it.
  handlers.resized = [](const UIFvpRecord_t& record) { return topBarResized(record.stream); };
  defineViewportClass(UIFrecordClass::topBar, std::move(handlers));
}

bool closeMenus(view_id viewport, bool all, bool force) {
  if (!hasOpenMenus(viewport)) return true;
  // Without `all` just the newest level goes: of three, two are left. hasOpenMenus has ruled out
  // an empty cascade, where the subtraction would wrap around.
  return UIFcloseMenus(all ? 0 : openCascade().levels.size() - 1, force);
}

void connectCore() {
  menu_hooks_t& hooks = menuHooks();
  hooks.hasOpenMenus = hasOpenMenus;
  hooks.closeMenus = closeMenus;
  hooks.ownsOpenMenus = [](const UIFwindow_t& window) {
    return openCascade().popup && openCascade().popup->window == window.id;
  };
  hooks.closeMenuPanes = [](view_id viewport, bool movePointer) {
    if (hasOpenMenus(viewport)) UIFcloseMenuPanes(movePointer);
  };
  hooks.reopenMenus = [](view_id topLevel) {
    if (hasOpenMenus(topLevel)) UIFreopenMenuCascade();
  };
  hooks.acceleratorKey = uifAcceleratorKey;
  hooks.menuEvent = uifMenuEvent;
  hooks.topBarClosing = [](UIFwindow_t& window) {
    // A pop-up does not hang from the bar and stays open.
    if (!openCascade().popup) closeMenus(window.extension->topBar, true, true);
    endMenuTracking();
  };
  hooks.messageChanged = redrawMessage;
  hooks.viewportGone = [](view_id topLevel) {
    // The panes went with their top-level viewport, so the state is dropped without closing them
    // again.
    if (openCascade().topLevel != topLevel) return;
    forgetCascade();
    endMenuTracking();
  };
}

void forgetMenus() {
  forgetCascade();
  setDisabledKeyAction({});
  for (UIFmenuItem_t* instance : menuInstances()) UIFfreeMenuNode(*instance);
  freeMenuResource(UIF_NONE);
}

}  // namespace

void startMenus() {
  connectWidgets();
  connectCore();
  defineClasses();
  defineMenuStates();
  startOptionMenus();
  // Forced, so that no cancel function can refuse, and early enough that the panes still have
  // their windows.
  atQuit(quit_step_t::beforeWindows, [] { UIFcloseMenus(0, true); });
  atQuit(quit_step_t::afterWindows, forgetMenus);
}

}  // namespace kavit::uif
