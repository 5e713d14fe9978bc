// Outlines as the design files hold them (areas, cut-outs and pads are lists of closed edge lists) and what
// is measured of them: boxes, signed distances, the kind of a pad's outline.
#pragma once

#include <span>
#include <vector>

#include "geometry/types.h"

namespace kavit {

// Most outlines consist of one shape. The order is the one in which they were read, last one first.
using shape_list_t = std::vector<outline_t>;

// The union of the edges' boxes; the empty box without edges.
box_t edgesBox(std::span<const edge_t> edges);
std::vector<box_t> edgeBoxes(std::span<const edge_t> edges);
// The empty box when no outline has an edge.
box_t outlinesBox(const shape_list_t& outlines);

// 1 counter-clockwise, -1 clockwise, 0 without area.
int edgesOrientation(std::span<const edge_t> edges);

// The distance to the nearest edge, negative inside the closed outline; NO_DISTANCE without edges.
coord_t pointEdgesDistance(point_t p, std::span<const edge_t> edges);
// The same for a shape with holes: positive inside a hole, 0 on any edge, negative in the shape's copper.
coord_t pointOutlinesDistance(point_t p, const shape_list_t& outlines, const shape_list_t& holes);

enum class outline_class_t : uint8_t {
  OTHER,
  CIRCLE,
  SQUARE,
  RECTANGLE,
  RHOMBUS,
  ONE_ROUND_END,   // a rectangle with a half circle on one of its shorter sides
  TWO_ROUND_ENDS,  // on both
};
outline_class_t classifyPadOutline(std::span<const edge_t> edges);

}  // namespace kavit
