// The picture that the echo moves with the pointer. Where it can, it is captured once and then copied;
// copying and clearing obey the plane mask, so that in foreground mode only the overlay is touched.
#pragma once

#include "device/drawing/draw_state.h"
#include "device/drawing/orders.h"

namespace kavit {

enum chunk_extent_t {
  chunkNeedsClipping = -1,  // it must be drawn from its orders at every place
  chunkEmpty = 0,
  chunkInside = 1,
};

// `box` gets the pixels that the orders cover, with the echo's offset and a margin. The answer is remembered.
chunk_extent_t vddChunkBounds(const draw_state_t& state, order_bytes_t bytes, screen::pixel_box_t& box);
// Remembers the size of the box, and captures its picture if the last chunk was inside.
void vddSaveRegion(const screen::pixel_box_t& box);
void vddRestoreRegion(screen::pixel_t topLeft);
// Fills a box of the remembered size with colour 0.
void vddClearRegion(const draw_state_t& state, screen::pixel_t topLeft);
void vddFreeRegion();

}  // namespace kavit
