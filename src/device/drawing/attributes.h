// Setting a viewport's drawing attributes and clipping. Each setter also tells the back end, so the viewport
// must be the selected one.
#pragma once

#include "device/drawing/draw_state.h"
#include "screen/painter.h"

namespace kavit {

// Resolves colour, mode and `fgbgMode` into the index and the planes that are painted.
void vpSetColour(draw_state_t& state, int colour, int mode);
// What MODEOP does with a dsp_mode_t.
void vpSetMode(draw_state_t& state, int mode);
void vpchgraster(draw_state_t& state, int rasterOp);
void vpsetpat(draw_state_t& state, int pattern);
// Sets `pixelWidth` from a width in stream units.
void vpSetWidth(draw_state_t& state, int width);
void vpSetHardwareStyle(draw_state_t& state, int32_t bits);
void vpSetSoftwareStyle(draw_state_t& state, int32_t bits, int length);
void vpSetCurrentPoint(draw_state_t& state, point_t point);

// The back end's painter with the viewport's fill pattern.
screen::painter_t vpPatternPainter(const draw_state_t& state);

// Hands the back end to this viewport: every attribute is sent.
void vpSwitchDrawState(draw_state_t& state);
// Around drawing the same orders once for each visible rectangle, or drawing something in between.
draw_attributes_t vpSaveDrawState(const draw_state_t& state);
void vpRestoreDrawState(draw_state_t& state, const draw_attributes_t& saved);

// The outermost pixels of `windowBox`.
void vpDrawViewportBorder(const draw_state_t& state, int colour);

inline screen::pixel_box_t vddGetClipRect(const draw_state_t& state) {
  return state.clipRect;
}
void vddSetClipRect(draw_state_t& state, const screen::pixel_box_t& clip);
// Null: the rectangle alone clips.
void vddSetClipMask(draw_state_t& state, std::shared_ptr<const screen::mask_t> mask);
// Takes set A, and clips to the whole viewport or only to its drawing area.
void vddClipToDeviceBox(draw_state_t& state, bool drawingArea);

}  // namespace kavit
