/*
 * Keeps the pointer's last known pixel, the viewport that gets the input and the state behind the
 * cursor's shape, all in one record. Messages first store a position; trackInput then picks the
 * pane or window for it, and readPointer converts the pixel through that viewport's mapping and
 * passes it to graphics input. The record refers to viewports without owning them, so
 * forgetPointerIn must be called for one that closes.
 */
#include "device/input/pointer.h"

#include "device/drawing/mapping.h"
#include "device/input/cross_hair.h"
#include "device/input/graphics_input.h"
#include "device/viewports/notices.h"
#include "device/viewports/viewport.h"
#include "screen/windows.h"

namespace kavit {

namespace {

struct pointer_t {
  screen::pixel_t position;
  viewport_t* inputViewport = nullptr;
  // Null means that the pointer is in no known viewport. It can differ from inputViewport, which
  // falls back to the window itself.
  viewport_t* lastEntered = nullptr;
  bool paneTracking = true;
  bool shown = true, busy = false, forcedBusy = false;
} pointer;

// A pointer that is switched off keeps the shape that it has.
void showShape() {
  using enum screen::cursor_shape_t;
  if (pointer.shown && screen::isScreenOpen())
    screen::setCursorShape(pointer.busy || pointer.forcedBusy ? wait : arrow);
}

}  // namespace

viewport_t* vddInputViewport() {
  return pointer.inputViewport;
}

void vddSetPaneTracking(bool on) {
  pointer.paneTracking = on;
}

screen::pixel_t winPointerPosition() {
  return pointer.position;
}

point_t winPointerToViewportOf(const draw_state_t& state, screen::pixel_t pixel) {
  return vpUnmapToWorld(state, pixel);
}

// Each axis is decided by itself. If a point's x in units is 10 and is drawn at pixel 20, and
// pixel 21 also converts back to 10, the result is 21; if 21 converts to something else, it stays
// 20. In y the neighbour tried is the pixel above.
screen::pixel_t winPointerFromViewportOf(const draw_state_t& state, point_t point) {
  const point_t units = state.ndcMap.toUnits(point);
  const screen::pixel_t drawn = vpMapPoint(state, units), beside{drawn.x + 1, drawn.y - 1};
  const point_t unitsBeside = vpUnmapPoint(state, beside);
  return {unitsBeside.x == units.x ? beside.x : drawn.x, unitsBeside.y == units.y ? beside.y : drawn.y};
}

box_t vddShownWindow(const draw_state_t& state) {
  return {state.ndcMap.toWorld(state.windowBoxA.ll), state.ndcMap.toWorld(state.windowBoxA.ur)};
}

// The first match wins, so the order of device::viewports() settles which of several overlapping
// panes is taken.
viewport_t& vpaneUnderPointer(viewport_t& viewport) {
  for (viewport_t& pane : device::viewports())
    if (pane.isPane() && pane.top == viewport.top && pane.isOpen() && !pane.iconised &&
        pane.state.areaA.contains(pointer.position))
      return pane;
  return viewport;
}

void vddCursorOrder(draw_state_t& state, screen::pixel_t position) {
  if (displaySettings().warpPointer) screen::warpPointer(viewportOf(state).windowId, position);
  // The new position is stored even when the settings forbid moving the real pointer, which may
  // then be elsewhere on the screen.
  pointer.position = position;
  vddMoveCrossHair();
}

void vddWindowChanged(draw_state_t& state) {
  const viewport_t& viewport = viewportOf(state);
  if (&viewport != pointer.inputViewport) return;
  pointer.position = screen::pointerIn(viewport.windowId);
  const device::pointer_reading_t reading = device::readPointer();
  ginRecordMotion(reading.raw, reading.snapped);
}

void vddForceBusyCursor(bool on) {
  pointer.forcedBusy = on;
  showShape();
}

namespace device {

void setPointerPosition(screen::pixel_t position) {
  pointer.position = position;
}

pointer_reading_t readPointer() {
  pointer_reading_t reading;
  if (!pointer.inputViewport) return reading;
  reading.raw = reading.snapped = winPointerToViewportOf(pointer.inputViewport->state, pointer.position);
  reading.moved = ginUpdatePointer(reading.snapped);
  return reading;
}

void warpPointer(const viewport_t& viewport, screen::pixel_t position) {
  pointer.position = position;
  screen::warpPointer(viewport.windowId, position);
}

// A viewport change is noticed only with a position and pane tracking on; the old viewport then
// loses its cross-hair before the new one is notified. Without a position the last entered pane
// keeps the input, and the window gets it if there is none. A window without graphics leaves
// everything as it was.
void trackInput(viewport_t& window, bool hasPosition) {
  if (!window.isGraphics()) return;
  if (hasPosition && !pointer.paneTracking) pointer.lastEntered = nullptr;
  if (hasPosition && pointer.paneTracking && &vpaneUnderPointer(window) != pointer.lastEntered) {
    if (pointer.inputViewport) vddSetCrossHair(*pointer.inputViewport, false);
    pointer.lastEntered = &vpaneUnderPointer(window);
    vddNotify(pointer.lastEntered, NOTICE_ENTERED);
  }
  pointer.inputViewport = pointer.paneTracking && pointer.lastEntered ? pointer.lastEntered : &window;
}

void setInputViewport(viewport_t* viewport) {
  pointer.inputViewport = pointer.lastEntered = viewport;
}

// The input viewport stays, so positions can still be converted until the next message with a
// position.
void losePointer() {
  pointer.lastEntered = nullptr;
}

bool isPointerLost() {
  return pointer.paneTracking && !pointer.lastEntered;
}

void forgetPointerIn(const viewport_t& viewport) {
  if (pointer.lastEntered == &viewport) pointer.lastEntered = nullptr;
  if (pointer.inputViewport == &viewport) pointer.inputViewport = nullptr;
}

void setPointerBusy(bool busy) {
  pointer.busy = busy;
  showShape();
}

void setPointerShown(bool shown) {
  pointer.shown = shown;
  showShape();
}

void resetPointer() {
  pointer = {};
}

}  // namespace device

}  // namespace kavit
