// Thin figures that follow the pointer. They are drawn exclusive-or over the picture, so drawing one again
// takes it away and nothing under it is redrawn.
#pragma once

#include <vector>

#include "design/interaction/overlay.h"
#include "editor/view/colour_maps.h"
#include "geometry/types.h"

namespace kavit::editor {

struct rubber_band_t {
  enum shape_t { line, box, connection, crossed_square, crossed_circle, dashed_frame, frame };
  shape_t shape;
  point_t from, to;  // a marker has only the first
  colour_t colour = WHITE;
  coord_t distance = 0;  // of a frame from its box
  friend bool operator==(const rubber_band_t&, const rubber_band_t&) = default;
};
using rubber_bands_t = std::vector<rubber_band_t>;

void drawRubberBands(const rubber_bands_t& bands, const box_t& view, coord_t pixel);

// A negative distance is no frame. At distance 0 the outer one lies on the box, and the inner one is met.
void addTargetFrames(const delay_frame_t& frames, rubber_bands_t& bands);

}  // namespace kavit::editor
