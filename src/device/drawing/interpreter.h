// Draws streams of 16-bit orders in the selected viewport. The driver's stream write, the chunk store and the
// echo hand them in.
#pragma once

#include <span>

#include "device/drawing/draw_state.h"
#include "device/drawing/orders.h"

namespace kavit {

// A filled shape, a chunk or skipped text that is still open goes on in the next call. A damaged entry drops
// the rest.
void vpinterpret(draw_state_t& state, order_bytes_t bytes);

// The same, but without spending time on what lies outside `box`, in stream units. Orders that must act only
// once (the echo's, chunk markers, saving and killing regions, clip-to-line) act only in the first pass over
// the bytes.
void vpReplaySegment(draw_state_t& state, order_bytes_t bytes, const box_t& box, bool firstPass = true);

// For a partly covered viewport: one pass for each rectangle, clipped to it, all from the same attributes.
// Afterwards `savedClip` holds again. Rectangles away from `bounds`, the box around the orders, are passed
// over.
void vpReplayRectangles(draw_state_t& state, order_bytes_t bytes,
                        std::span<const screen::pixel_box_t> rectangles, const box_t& bounds = WHOLE_RANGE);

// At set-up: whether circles are made of rows (the set-up knows), and dpx_newWideArcMethod.
void vpReadDrawingOptions(bool scanCircles);
// At shut-down: forgets chunks, regions, bitmaps, icons, fonts, the palette and all that is half
// drawn.
void vpResetDrawing();

}  // namespace kavit
