// What stands on the core of the framework: dialogues, menus, palettes and text windows. The core knows none
// of them. Each is started by UIFinit through startLayers, and plugs itself in there: its class of viewport
// (viewport_records.h), its interaction states (state_stack.h), its internal events (internal_events.h), the
// hooks below, and its steps for UIFquit.
#pragma once

#include <functional>
#include <optional>

#include "uif/events.h"

namespace kavit {
struct UIFwindow_t;
}

namespace kavit::uif {

// Starts every layer, once the core is up. The result is that of loading the last built-in resource.
int startLayers();

enum class quit_step_t {
  beforeWindows,  // close what is on the screen
  afterWindows,   // forget everything, so that the framework can start again
};
// Enters a step for the next UIFquit. Steps of one kind run newest first.
void atQuit(quit_step_t when, std::function<void()> step);

// What the core asks of the menus. A viewport stands for the cascade of its top-level viewport.
struct menu_hooks_t {
  std::function<bool(view_id)> hasOpenMenus = [](view_id) { return false; };
  // Closes the last level or all; the result is false when the cancel function refused.
  std::function<bool(view_id, bool all, bool force)> closeMenus = [](view_id, bool, bool) { return true; };
  // Whether the open menus were popped up by this window or pane.
  std::function<bool(const UIFwindow_t&)> ownsOpenMenus = [](const UIFwindow_t&) { return false; };
  // A window is about to be redrawn under its menus: their panes close, and open again afterwards.
  std::function<void(view_id, bool movePointer)> closeMenuPanes = [](view_id, bool) {};
  std::function<void(view_id topLevel)> reopenMenus = [](view_id) {};
  // An upper-case key was typed with Control.
  std::function<void(view_id, int key)> acceleratorKey = [](view_id, int) {};
  // A class-window event with UIF_CHOSEN: calls the actions of the menu item.
  std::function<int(const UIFevent_t&)> menuEvent = [](const UIFevent_t&) { return 0; };
  // A window's top bar is registered and about to be built; is about to close; has a new message.
  std::function<void(UIFwindow_t&)> topBarOpened = [](UIFwindow_t&) {};
  std::function<void(UIFwindow_t&)> topBarClosing = [](UIFwindow_t&) {};
  std::function<void(UIFwindow_t&)> messageChanged = [](UIFwindow_t&) {};
  // A top-level viewport lost its record.
  std::function<void(view_id topLevel)> viewportGone = [](view_id) {};
};

// What the core asks of the dialogues.
struct dialogue_hooks_t {
  std::function<bool()> modalActive = [] { return false; };
  // These three are called only for a top-level window that has docked dialogues: it is about to be redrawn;
  // one of its panes was destroyed; it is about to be destroyed.
  std::function<void(UIFwindowId_t)> liftDocked = [](UIFwindowId_t) {};
  std::function<void(UIFwindowId_t)> paneDestroyed = [](UIFwindowId_t) {};
  std::function<void(UIFwindowId_t)> undock = [](UIFwindowId_t) {};
  // The view of a window that has a dialogue drawn into it was applied.
  std::function<void(UIFwindow_t&)> viewApplied = [](UIFwindow_t&) {};
};

// What the core asks of the icons.
struct icon_hooks_t {
  // The device bitmap of an icon instance, for a fill pattern: UIF_OK, UIF_NOT_FOUND, or UIF_BAD_OP for a
  // group.
  std::function<int(int iconId, int& bitmap)> bitmapOf = [](int, int&) { return UIF_NOT_FOUND; };
};

// Layers assign their members when they start. UIFquit puts the defaults back.
menu_hooks_t& menuHooks();
dialogue_hooks_t& dialogueHooks();
icon_hooks_t& iconHooks();

// For UIFquit.
void runQuitSteps(quit_step_t when);
void resetHooks();

}  // namespace kavit::uif
