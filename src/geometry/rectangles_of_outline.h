// Covering shapes with disjoint rectangles. The router searches free space as rectangles and holds every
// obstacle as such. A cover has no gaps and reaches at most one step beyond the shape.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "geometry/shape.h"
#include "geometry/types.h"

namespace kavit {

constexpr coord_t MAX_DECOMPOSITION_STEP = 2540000;  // one inch
constexpr size_t MAX_OUTLINE_RECTS = 2000;
constexpr size_t MAX_CURVED_TRACK_RECTS = 20;

struct outline_rects_t {
  std::vector<box_t> rects;
  // False when no step up to MAX_DECOMPOSITION_STEP kept the number of rectangles within the capacity. The
  // only rectangle is then the bounding box.
  bool decomposed = true;
};

// Closed edges: any number of outlines, holes included; what an odd number of them encloses is inside.
// The step is doubled until at most capacity rectangles are needed.
outline_rects_t decomposeIntoStrips(std::span<const edge_t> edges, coord_t step, size_t capacity);
// The copper of a track that follows the edges.
outline_rects_t decomposeTrackPath(std::span<const edge_t> edges, coord_t width, coord_t step,
                                   size_t capacity);

// An outline less its holes, which may overlap and reach over its edges. This and the next may take more than
// MAX_OUTLINE_RECTS: nothing is barred for having many holes or edges.
std::vector<box_t> decomposeOutline(const outline_t& outline, const shape_list_t& holes, coord_t step);
// Everything outside the outline or inside one of its holes, within the whole coordinate range.
std::vector<box_t> decomposeOutside(const outline_t& outline, const shape_list_t& holes, coord_t step);
// The rectangles of all outlines, the last found first.
std::vector<box_t> outlinesToRects(const shape_list_t& outlines, const shape_list_t& holes, coord_t step);

}  // namespace kavit
