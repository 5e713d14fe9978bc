/*
 * Carries an event from the viewport it was filled for to the application's handler. uifRouteEvent
 * remembers it, may activate its window, lets open menus close or drop it, and then either offers
 * it to the states or addresses it to the parent viewport and starts again. UIFdeliverEvent, which
 * startRouting enters for the deliver state, ends the way by calling the handler. What changes on
 * the way lies in one routing record that resetRouting clears; the handler is kept apart from it.
 */
#include "uif/input/event_routing.h"

#include <utility>

#include "uif/core/call_frame.h"
#include "uif/core/layers.h"
#include "uif/input/pointer.h"
#include "uif/input/state_table.h"
#include "uif/windows/title_bars.h"

namespace kavit {
namespace uif {
namespace {

constexpr int ACTIVATING_ACTIONS = UIF_MOUSE_DOWN | UIF_END_DRAG | UIF_INPUT | UIF_CHOSEN | UIF_ABORT;
constexpr int MENU_CLOSING_ACTIONS = UIF_MOUSE_DOWN | UIF_INPUT;

UIFeventFtn_t eventHandler = UIFdefaultEventHandler;  // outlives UIFquit

struct routing_t {
  std::function<void(const UIFevent_t&)> hook;
  // When an event goes on to a parent, this ends up as the parent's version, since each pass
  // stores its own.
  UIFevent_t last;
  bool popupFilter = true;
  int suppressions = 0;
  int disabledEvents = 0;
  // May name a viewport that has closed since, so it is looked up again before use.
  view_id activeViewport = 0;
} routing;

// Calls a copy, so that the handler may install another one while it runs. Without a handler the
// answer is UIF_BAD_OP.
int callEventHandler(const UIFevent_t& event) {
  const UIFeventFtn_t handler = eventHandler;
  return handler ? handler(event) : UIF_BAD_OP;
}

// Activates the top-level window around the event's viewport. An event whose class is dialogue
// leaves the active window as it is.
void UIFactivateEventWindow(const UIFevent_t& event) {
  if (event.recordClass == UIFrecordClass::dialogue) return;
  if (const UIFvpRecord_t* top = topLevelRecord(event.stream)) UIFactivateWindow(top->stream);
}

// Whoever closes a menu by a click beside it means nothing else by that. While a menu is tracked, the press
// belongs to the tracking.
bool onlyClosesMenus(const UIFevent_t& event, UIFrecordClass recordClass) {
  return event.action == UIF_MOUSE_DOWN && recordClass == UIFrecordClass::window && routing.popupFilter;
}

// An event that comes while a menu of its window is open closes the menu, or is dropped, or goes on.
bool passesOpenMenus(UIFevent_t& event, UIFrecordClass recordClass, disposition_t disposition) {
  // An abort closes the menus and goes no further, whatever the disposition says.
  if (event.action == UIF_ABORT) {
    menuHooks().closeMenus(event.stream, false, false);
    return false;
  }
  const bool besideMenu = (event.action & MENU_CLOSING_ACTIONS) && recordClass != UIFrecordClass::menu;
  if (disposition.closesMenus || besideMenu) {
    menuHooks().closeMenus(event.stream, true, true);
    // The event may still be routed to a parent, and must not meet the menu check there a second
    // time.
    event.popUp = false;
    if (!onlyClosesMenus(event, recordClass)) return true;
    uifSpendPress();
    return false;
  }
  // With the filter off nothing is dropped here, but menus are still closed above.
  return !(disposition.droppedUnderMenus && routing.popupFilter);
}

void setActive(UIFvpRecord_t& record, bool active) {
  record.active = active;
  if (uifCurrentWindowMode() != UIF_CURRENT_IS_ACTIVE) return;
  if (UIFwindow_t* window = UIFfindWindow(record.value)) uifSetCurrentFlag(*window, active);
}

}  // namespace

// The id comes from ownerId, not from the record's own value.
UIFevent_t eventFor(const UIFvpRecord_t& record, int action) {
  UIFevent_t event = UIFfillEvent(record.recordClass, ownerId(record), record.stream);
  event.action = action;
  return event;
}

int uifRouteEvent(const UIFevent_t& given) {
  UIFevent_t event = given;
  routing.last = event;
  const std::optional<int> slot = slotOf(event.action);
  if (!slot) return 0;
  // Activation calls the application, which may close viewports, so the record is looked up only
  // afterwards.
  if ((event.action & ACTIVATING_ACTIONS) && routing.suppressions == 0) UIFactivateEventWindow(event);

  const UIFvpRecord_t* record = UIFfindVpRecord(event.stream);
  if (!record) return offerToStates(event, *slot);
  const disposition_t disposition = dispositionOf(record->recordClass, *slot);
  // The 1 tells the caller that the event was dealt with, though no state has seen it.
  if (event.popUp && !passesOpenMenus(event, record->recordClass, disposition)) return 1;

  const UIFvpRecord_t* parent = disposition.goesToParent ? parentRecord(event.stream) : nullptr;
  if (!parent) return offerToStates(event, *slot);
  // Only the address changes; action, pointer position and modifiers stay as they were filled for
  // the inner viewport.
  event.recordClass = parent->recordClass;
  event.id = parent->value;
  event.resId = parent->argument;
  event.stream = parent->stream;
  return uifRouteEvent(event);
}

void setRoutingHook(std::function<void(const UIFevent_t&)> hook) {
  routing.hook = std::move(hook);
}

const UIFevent_t& lastEvent() {
  return routing.last;
}

int uifRequestClose(view_id stream) {
  const UIFvpRecord_t* record = UIFfindVpRecord(stream);
  if (!record) return 0;
  const UIFevent_t event = eventFor(*record, UIF_CLOSE);
  // UIF_CLOSE is not among the activating actions, so the window is activated here, even while
  // activation is suppressed.
  UIFactivateEventWindow(event);
  return uifRouteEvent(event);
}

void uifSetPopupFilter(bool on) {
  routing.popupFilter = on;
}

void suppressActivation() {
  ++routing.suppressions;
}

void allowActivation() {
  // One call too many is ignored. A count of -1 would not equal 0 and would block activation.
  if (routing.suppressions > 0) --routing.suppressions;
}

bool eventsEnabled(int group) {
  return !(routing.disabledEvents & group);
}

void startRouting() {
  const state_handler_t deliver = UIFdeliverEvent;
  defineState(state_t::deliver, {deliver, deliver, deliver, deliver, deliver, deliver, deliver, deliver,
                                 deliver, deliver, deliver, deliver});
}

void resetRouting() {
  routing = {};
}

}  // namespace uif

using namespace uif;

// popUp records whether menus are open at the moment of filling. The class's own fillEvent runs
// last and can change what was set before.
UIFevent_t UIFfillEvent(UIFrecordClass recordClass, int value, view_id stream) {
  UIFevent_t event = {.recordClass = recordClass,
                      .id = value,
                      .x = eventPointer().x,
                      .y = eventPointer().y,
                      .modifiers = currentModifiers(),
                      .stream = stream,
                      .popUp = UIFisRegisteredVp(stream) && menuHooks().hasOpenMenus(stream)};
  if (const auto& complete = viewportClass(recordClass).fillEvent) complete(event, value);
  return event;
}

int UIFrouteEvent(const UIFevent_t& event) {
  // The hook sees an event once, before activation and menus; a pass on to the parent does not
  // show it again.
  if (routing.hook) routing.hook(event);
  return uifRouteEvent(event);
}

// A choice in a window is offered twice: first as UIF_MENU_SELECTION, then, if that returned 0, as
// UIF_CHOSEN.
int UIFdeliverEvent(const UIFevent_t& event) {
  if (event.recordClass == UIFrecordClass::window && event.action == UIF_CHOSEN) {
    UIFevent_t selection = event;
    selection.action = UIF_MENU_SELECTION;
    if (const int result = callEventHandler(selection)) return result;
  }
  return callEventHandler(event);
}

void UIFactivateWindow(view_id topLevel) {
  UIFvpRecord_t* record = UIFfindVpRecord(topLevel);
  if (!record || record->recordClass != UIFrecordClass::window || record->active) return;
  // The new viewport is noted before the old one loses its flag. The old one may be gone, and is
  // then passed over.
  if (UIFvpRecord_t* before = UIFfindVpRecord(std::exchange(routing.activeViewport, topLevel)))
    setActive(*before, false);
  setActive(*record, true);
  UIFdeliverEvent(eventFor(*record, UIF_CONTEXT));
}

int UIFdefaultEventHandler(const UIFevent_t& event) {
  const auto deliver = viewportClass(event.recordClass).deliver;
  return deliver ? deliver(event) : 0;
}

int UIFsetEventHandler(UIFeventFtn_t ftn) {
  const auto print = [&] {
    trace("%sUIFsetEventHandler(ftn);\n", argumentLines({callback("ftn", ftn, "UIFeventFtn_t")}).c_str());
  };
  return tracedAs("UIFsetEventHandler", print, [&] {
    eventHandler = std::move(ftn);
    return UIF_OK;
  });
}

// Goes directly to the handler: no hook, activation, menu check or state takes part.
int UIFdespatchEvent(const UIFevent_t* event) {
  return traced("UIFdespatchEvent", {{"event", argument_t::result_t{event}}},
                [&] { return event ? callEventHandler(*event) : UIF_BAD_OP; });
}

int UIFenableEvents(int events) {
  return traced("UIFenableEvents", {{"events", events}}, [&] {
    routing.disabledEvents &= ~events;
    return UIF_OK;
  });
}

// Groups are bits and are not counted: one enabling call undoes several disabling ones, and leaves
// the other groups as they were.
int UIFdisableEvents(int events) {
  return traced("UIFdisableEvents", {{"events", events}}, [&] {
    routing.disabledEvents |= events;
    return UIF_OK;
  });
}

}  // namespace kavit
