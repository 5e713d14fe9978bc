/*
 * Turns raw button changes and motion into events for the focus, keeping the press in hand, the
 * modifiers and the last positions in one static record. A press starts a hold timer; either that
 * timer or enough motion makes it a drag, and the release then gives a click or an end of drag.
 * Handlers run inside these calls and may call back to cancel the hold, spend the press or swallow
 * its release, so the state is set before the event goes out. Motion also leaves its position in
 * the focused window, where the public getters read it.
 */
#include "uif/input/pointer.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "device/device.h"
#include "device/drawing/world_units.h"
#include "uif/core/layers.h"
#include "uif/input/event_routing.h"
#include "uif/input/focus.h"
#include "uif/input/timers.h"
#include "uif/windows/entry.h"

namespace kavit {
namespace uif {
namespace {

constexpr int HOLD_MILLISECONDS = 310;

struct pointer_press_t {
  view_id stream = 0;
  point_t position;
  bool down = false;
  bool dragging = false;
  bool mayBecomeDrag = false;
  bool scrolled = false;
};

struct pointer_t {
  int modifiers = 0;
  bool gridding = true;
  point_t raw, inEvents;
  pointer_press_t press;
  bool swallowRelease = false;
  // The last event sent other than a move or an abort, so a slight move between two clicks does
  // not spoil a double click.
  int lastAction = 0;
} pointer;

// Also without a focus, so that a release ends whatever its press began.
UIFevent_t focusEvent(int action, point_t position) {
  const focus_t& focus = currentFocus();
  UIFevent_t event = UIFfillEvent(focus.recordClass, focus.id, focus.stream);
  event.action = action;
  event.x = position.x;
  event.y = position.y;
  return event;
}

point_t snapped(point_t position) {
  ginSnapPoint(position);
  return position;
}

void uifSendPointerEvent(int action, point_t position) {
  pointer.lastAction = action;
  UIFrouteEvent(focusEvent(action, snapped(position)));
}

void startDrag() {
  uifCancelHold();
  pointer.press.dragging = true;
  uifSendPointerEvent(UIF_START_DRAG, pointer.press.position);
}

void buttonPressed() {
  pointer.press = {
      .stream = currentFocus().stream, .position = pointer.raw, .down = true, .mayBecomeDrag = true};
  pointer.swallowRelease = false;
  // Press and timer stand before the event goes out: a handler that cancels the hold or notes a
  // scroll then acts on this press and not on the one before.
  startTimer(timer_kind_t::hold, HOLD_MILLISECONDS, uifHoldFired);
  uifSendPointerEvent(UIF_MOUSE_DOWN, pointer.raw);
}

// The window in which a drag began, once the pointer has left it. A press that has opened a menu goes on
// there.
const UIFvpRecord_t* windowLeftByDrag() {
  const focus_t& focus = currentFocus();
  const UIFvpRecord_t* start = pointer.press.dragging ? UIFfindVpRecord(pointer.press.stream) : nullptr;
  const bool isInMenu =
      focus.recordClass == UIFrecordClass::menu || focus.recordClass == UIFrecordClass::optionMenu;
  return start && start->recordClass == UIFrecordClass::window && start->stream != focus.stream && !isInMenu
             ? start
             : nullptr;
}

// Whoever is under the pointer hears of the end, unless a window would go on with its drag. The end is where
// the pointer was last seen in it.
void endDrag() {
  const UIFvpRecord_t* start = windowLeftByDrag();
  const UIFwindow_t* window = start ? UIFfindWindow(start->value) : nullptr;
  if (!window) return uifSendPointerEvent(UIF_END_DRAG, pointer.raw);
  UIFevent_t event = eventFor(*start, UIF_END_DRAG);
  event.x = window->griddedPointer.x;
  event.y = window->griddedPointer.y;
  pointer.lastAction = UIF_END_DRAG;
  UIFrouteEvent(event);
}

void buttonReleased(const UIFvpRecord_t* record) {
  uifCancelHold();
  const bool wasDown = std::exchange(pointer.press.down, false);
  // Tested before an event is chosen, and cleared at once: one release is swallowed, the next
  // counts again.
  if (std::exchange(pointer.swallowRelease, false)) return;
  const bool inPlace = record && (record->stream == pointer.press.stream || record->releaseAnywhere);
  // dragging stays set here because windowLeftByDrag still reads it; the next press clears it. A
  // release outside the pressed pane sends an end of drag even if no drag had started.
  if (wasDown && !pointer.press.dragging && inPlace)
    uifSendPointerEvent(UIF_CLICK, pointer.press.position);
  else
    endDrag();
}

void buttonDoubleClicked() {
  uifCancelHold();
  pointer.press.down = false;
  pointer.swallowRelease = true;
  uifSendPointerEvent(UIF_DOUBLE_CLICK, pointer.press.position);
}

// The larger of the two axis distances, in whole pixels. At 4 world units a pixel, a move of 43
// units gives 10 and is not yet a drag, while 44 gives 11 and exceeds DRAG_PIXELS. The difference
// is taken in 64 bits so that it cannot overflow.
int64_t pixelsFromPress(const UIFvpRecord_t& record) {
  point_t from = pointer.press.position, to = pointer.raw;
  coord_t unit = uifWorldPerPixel(record);
  if (record.stream !=
      pointer.press.stream) {  // a menu has opened under the pointer, with a world of its own
    vWorldToDevice(pointer.press.stream, pointer.press.position, from);
    vWorldToDevice(record.stream, pointer.raw, to);
    unit = 1;
  }
  return std::max(std::abs(int64_t{to.x} - from.x), std::abs(int64_t{to.y} - from.y)) / unit;
}

void followPress(const UIFvpRecord_t& record) {
  pointer_press_t& press = pointer.press;
  if (!press.down || press.dragging) return;
  // The contents have moved under the pointer, so the first move afterwards only sets a new
  // starting point; the distance counts from there.
  if (std::exchange(press.scrolled, false))
    press.position = pointer.raw;
  else if (press.mayBecomeDrag && pixelsFromPress(record) > DRAG_PIXELS)
    startDrag();
}

// A window hears of a move only when it leads to another grid point. While a modal dialogue keeps moves from
// it, they are not counted.
bool isNewsToFocus() {
  const focus_t& focus = currentFocus();
  if (!focus.stream) return false;
  UIFwindow_t* window = focus.recordClass == UIFrecordClass::window ? UIFfindWindow(focus.id) : nullptr;
  if (!window) return true;
  // Noted even when the move is no news, so that UIFgetMousePosition stays exact between grid
  // points.
  window->rawPointer = pointer.raw;
  if (dialogueHooks().modalActive()) return true;
  return std::exchange(window->griddedPointer, pointer.inEvents) != pointer.inEvents;
}

}  // namespace

int currentModifiers() {
  return pointer.modifiers;
}

void setModifier(int bit, bool held) {
  pointer.modifiers = held ? pointer.modifiers | bit : pointer.modifiers & ~bit;
}

point_t rawPointer() {
  return pointer.raw;
}

point_t eventPointer() {
  return pointer.inEvents;
}

bool isButtonDown() {
  return pointer.press.down;
}

void uifLeftButton(button_change_t change) {
  const UIFvpRecord_t* record = UIFfindVpRecord(currentFocus().stream);
  if (change == button_change_t::released) return buttonReleased(record);
  if (!record) return;
  const bool isSecond = change == button_change_t::doubleClicked;
  const bool samePane = record->stream == pointer.press.stream;
  // What the first click has closed, a button's dialogue or a menu, was meant by the second, too.
  if (isSecond && !samePane && record->recordClass == UIFrecordClass::window) return uifSpendPress();
  // A second click counts as double only if the first ended as a click in the same pane; otherwise
  // it is a press of its own.
  if (isSecond && samePane && pointer.lastAction == UIF_CLICK && record->wantsDoubleClicks)
    buttonDoubleClicked();
  else
    buttonPressed();
}

void rightButtonPressed() {
  if (currentFocus().stream) UIFrouteEvent(focusEvent(UIF_ABORT, snapped(pointer.raw)));
}

void uifPointerMoved(point_t raw) {
  pointer.raw = raw;
  pointer.inEvents = pointer.gridding ? snapped(raw) : raw;
  // A drag starts before the move is sent, and its handlers may shift the focus, so the focus is
  // looked up again afterwards.
  if (const UIFvpRecord_t* record = UIFfindVpRecord(currentFocus().stream)) followPress(*record);
  if (isNewsToFocus()) UIFrouteEvent(focusEvent(UIF_MOVE, pointer.inEvents));
}

void uifHoldFired() {
  // The timer and the device can both report a hold; the first to start a drag clears
  // mayBecomeDrag, so the second does nothing.
  if (pointer.press.down && pointer.press.mayBecomeDrag && currentFocus().stream) startDrag();
}

void uifNoteScrollDuringPress() {
  pointer.press.scrolled = true;
}

void uifCancelHold() {
  pointer.press.mayBecomeDrag = false;
  stopTimer(timer_kind_t::hold);
}

void uifSwallowRelease() {
  pointer.swallowRelease = true;
}

void uifSpendPress() {
  uifCancelHold();
  pointer.press.down = false;
  uifSwallowRelease();
}

void resetPointer() {
  pointer = {};
}

}  // namespace uif

using namespace uif;

int UIFenableMouseGridding(bool enable) {
  return traced("UIFenableMouseGridding", {{"enable", enable}}, [&] {
    // Takes effect with the next move; what uifSendPointerEvent sends is snapped either way.
    pointer.gridding = enable;
    return UIF_OK;
  });
}

int UIFgetModifierKeys(int& mods) {
  return traced("UIFgetModifierKeys", {out("&mods", mods)}, [&] {
    mods = pointer.modifiers;
    return UIF_OK;
  });
}

int UIFgetMousePosition(UIFwindowId_t windowId, UIFpoint_t& pos) {
  return onWindow("UIFgetMousePosition", {{"windowId", windowId}, out("&pos", pos)}, windowId,
                  [&](UIFwindow_t& window) { pos = window.rawPointer; });
}

int UIFgetGriddedMousePosition(UIFwindowId_t windowId, UIFpoint_t& pos) {
  return onWindow("UIFgetGriddedMousePosition", {{"windowId", windowId}, out("&pos", pos)}, windowId,
                  [&](UIFwindow_t& window) { pos = window.griddedPointer; });
}

}  // namespace kavit
