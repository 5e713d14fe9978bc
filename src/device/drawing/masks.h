// Drawing through one-bit masks: shapes that are first drawn off the screen and then painted at once, and
// clipping to the pixels of a line.
#pragma once

#include "device/drawing/draw_state.h"

namespace kavit::device {

// What is drawn between these two goes into a mask, through which the end paints the viewport's colour.
void vddBeginMaskDrawing();
void vddEndMaskDrawing(draw_state_t& state);
bool vddMaskOpen();
// The same for a box only, and the mode stays as it is.
void vdynSaveArea(const screen::pixel_box_t& box);
void vdynRestoreArea(draw_state_t& state);

// Whether every filled shape goes through a mask.
void vddSetMaskFill(bool on);
bool vddGetMaskFill();

void vddSetClipToLine(draw_state_t& state, screen::pixel_t from, screen::pixel_t to);
void vddClearClipToLine(draw_state_t& state);

void resetMasks();

}  // namespace kavit::device
