// The road of an event: it is filled for a viewport, routed through the interaction states, and delivered to
// the application.
#pragma once

#include <functional>

#include "uif/core/viewport_records.h"
#include "uif/events.h"

namespace kavit {

// An event of a viewport with the present modifiers and pointer position. The caller sets its action.
UIFevent_t UIFfillEvent(UIFrecordClass recordClass, int value, view_id stream);
// Shows the event to the routing hook, then routes it.
int UIFrouteEvent(const UIFevent_t& event);
// Hands it to the event handler, past the states.
int UIFdeliverEvent(const UIFevent_t& event);
// Makes a top-level viewport the active one, and tells its window.
void UIFactivateWindow(view_id topLevel);

namespace uif {

// UIFfillEvent from a record, with the action set.
UIFevent_t eventFor(const UIFvpRecord_t& record, int action);
// Activates the event's window, lets open menus close or swallow it, and offers it to the states. The result
// is that of the last handler asked.
int uifRouteEvent(const UIFevent_t& event);
void setRoutingHook(std::function<void(const UIFevent_t&)> hook);
const UIFevent_t& lastEvent();
// Sends a close event to a viewport, as its frame's button would.
int uifRequestClose(view_id stream);

// While on, as at the start, open menus swallow pointer events on windows, scroll bars and palettes.
void uifSetPopupFilter(bool on);
// Between these two, which nest, no event activates a window.
void suppressActivation();
void allowActivation();
// Takes one of the UIF_..._EVENTS.
bool eventsEnabled(int group);

void startRouting();
void resetRouting();

}  // namespace uif
}  // namespace kavit
