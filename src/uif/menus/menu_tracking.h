// How the pointer and the keys work the top bar and the open menus, and how a chosen item reaches its
// actions.
#pragma once

#include <functional>

#include "uif/events.h"

namespace kavit::uif {

// Defines the interaction states of top bars and menus.
void defineMenuStates();
// The button that is down has just popped a menu up, and goes on into it.
void trackOpeningPress();
// For a window that goes while the button is down.
void endMenuTracking();
void setMenuHierarchyEvents(bool on);
void setDisabledKeyAction(std::function<void(UIFresourceId_t)> action);

// An upper-case key was typed with Control in a viewport. The result is whether an item has that key.
bool uifAcceleratorKey(view_id viewport, int key);
// Calls the actions of the item that the event names.
int uifMenuEvent(const UIFevent_t& event);

}  // namespace kavit::uif
