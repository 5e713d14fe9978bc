// What a window does with its events and with the device's notices.
#pragma once

#include "uif/events.h"
#include "uif/windows/window.h"

namespace kavit::uif {

// Calls the window's actions for the event; the result is the last one's.
int UIFdispatchWindowEvent(const UIFevent_t& event);
// Calls the scroll actions of one direction.
void callScrollActions(const UIFwindow_t& window, bool vertical, int code, int64_t value = 0,
                       int64_t size = 0);

void startWindowEvents();

// Before drawing in a viewport: the open menus of its window leave the screen until that is done.
void liftMenus(view_id viewport);
// The same for its docked dialogues, too. They keep what they cover, and would put the old picture back.
void liftWhatLiesOver(view_id viewport);

// Before a pane comes, goes or gets another size: menus stand in the room that docked panes leave, and would
// move with it.
void liftMenusAround(UIFwindowId_t pane);

}  // namespace kavit::uif
