// Keeps the 16-bit orders of segments as chunks, so that a redraw need not send them through the pipeline
// again. The interpreter records them, and the display package's device stage has them drawn. Each segment
// model has its own.
#pragma once

#include "device/drawing/orders.h"
#include "device/viewports/view_id.h"

namespace kavit {

void vchunkSelectModel(int32_t model);

// Recording replaces the chunk of the same id. Boxes are in the units of the low-level dynamics window.
void vstart(int32_t id, const box_t& box);
// Does nothing unless a chunk is being recorded.
void vbuild(order_bytes_t bytes);
void vfinish();
bool vchunkRecording();

void vchunkKill(int32_t id);
void vchunkKillAll();

// Chunks are displayed between these two. `ll` and `ur` are the part of them that the viewport shows.
void vchunkBeginOutput(view_id stream);
void vchunkDisplay(int32_t id, point_t ll, point_t ur, bool realWidths);
void vchunkEndOutput();

// Writes the sizes of the selected model's chunks into the file "chunkrep".
void vchunkReport();
// Forgets the chunks of all models.
void vchunkReset();

}  // namespace kavit
