// Where the pointer is, which viewport gets the input, and what the pointer looks like.
#pragma once

#include "runtime/point.h"
#include "screen/pixels.h"

namespace kavit {

struct draw_state_t;
struct viewport_t;

// The window or pane whose mapping converts the pointer's position; null before the first input.
viewport_t* vddInputViewport();
// Off, input belongs to the window whatever pane is under the pointer.
void vddSetPaneTracking(bool on);

// In the window of the last message.
screen::pixel_t winPointerPosition();
// A pixel in window coordinates.
point_t winPointerToViewportOf(const draw_state_t& state, screen::pixel_t pixel);
// The pixel that gives this point. What is drawn there may begin at the one beside it.
screen::pixel_t winPointerFromViewportOf(const draw_state_t& state, point_t point);
// What the viewport shows, in window coordinates.
box_t vddShownWindow(const draw_state_t& state);
// The topmost pane of the viewport's window whose drawing area holds the pointer, else the viewport itself.
viewport_t& vpaneUnderPointer(viewport_t& viewport);

// CURSOROP: moves the pointer and the cross-hair to a pixel of the viewport's window.
void vddCursorOrder(draw_state_t& state, screen::pixel_t position);
// The viewport has a new mapping: if it gets the input, the pointer has new coordinates.
void vddWindowChanged(draw_state_t& state);

// While it is on, the pointer shows that the program is busy, whatever else is asked for.
void vddForceBusyCursor(bool on);

namespace device {

void setPointerPosition(screen::pixel_t position);
// Tells graphics input where the pointer is in the input viewport.
struct pointer_reading_t {
  point_t raw, snapped;
  bool moved = false;
};
pointer_reading_t readPointer();
void warpPointer(const viewport_t& viewport, screen::pixel_t position);

// After a message for the window: follows the pointer into another pane if the message had a position, and
// chooses the input viewport.
void trackInput(viewport_t& window, bool hasPosition);
// Takes the pointer to be in this viewport, or in none.
void setInputViewport(viewport_t* viewport);
// After its window has closed, and at the start, nobody knows where it is until a message tells.
void losePointer();
bool isPointerLost();
// For a viewport that closes.
void forgetPointerIn(const viewport_t& viewport);

void setPointerBusy(bool busy);
void setPointerShown(bool shown);
void resetPointer();

}  // namespace device

}  // namespace kavit
