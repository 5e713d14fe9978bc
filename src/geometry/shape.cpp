/*
 * Measures lists of edges by going over them one by one and combining what each edge yields.
 * Signed distances build on each other: that to a shape with holes is put together from those to
 * its outlines and holes.
 */
#include "geometry/shape.h"

#include <algorithm>

#include "geometry/edge.h"
#include "geometry/nearest_point.h"
#include "geometry/point_in_outline.h"

namespace kavit {

box_t edgesBox(std::span<const edge_t> edges) {
  box_t box;
  for (const edge_t& edge : edges) extendBoxByBox(edgeBoundingBox(edge), box);
  return box;
}

std::vector<box_t> edgeBoxes(std::span<const edge_t> edges) {
  std::vector<box_t> boxes;
  boxes.reserve(edges.size());
  for (const edge_t& edge : edges) boxes.push_back(edgeBoundingBox(edge));
  return boxes;
}

box_t outlinesBox(const shape_list_t& outlines) {
  box_t box;
  for (const outline_t& outline : outlines) extendBoxByBox(edgesBox(outline), box);
  return box;
}

int edgesOrientation(std::span<const edge_t> edges) {
  const double area = edgesArea(edges);
  return (area > 0) - (area < 0);
}

coord_t pointEdgesDistance(point_t p, std::span<const edge_t> edges) {
  coord_t least = NO_DISTANCE;
  for (const edge_t& edge : edges) least = std::min(least, pointEdgeDistance(p, edge));
  // On an edge the distance stays 0, without asking whether p is inside.
  return least != 0 && pointInsideEdges(p, edges) ? -least : least;
}

coord_t pointOutlinesDistance(point_t p, const shape_list_t& outlines, const shape_list_t& holes) {
  coord_t least = NO_DISTANCE;
  for (const outline_t& hole : holes) least = std::min(least, pointEdgesDistance(p, hole));
  // Holes come first: 3 units deep in a hole, least is -3 and the result is 3 whatever the
  // outlines would give.
  if (least <= 0) return -least;
  for (const outline_t& outline : outlines) least = std::min(least, pointEdgesDistance(p, outline));
  return least;
}

outline_class_t classifyPadOutline(std::span<const edge_t> edges) {
  using enum outline_class_t;
  constexpr int16_t HALF_CIRCLE = 16383;
  if (edges.size() == 1 && edges[0].isCircle()) return CIRCLE;
  if (edges.size() != 4) return OTHER;

  const auto length = [&](int i) { return pointDistance(edges[i].start, edges[i].end); };
  // With opposite sides equal, equal diagonals mean right angles.
  const bool diagonalsEqual = pointDistance(edges[0].start, edges[2].start) ==  //
                              pointDistance(edges[1].start, edges[3].start);
  const bool oppositeEqual = length(0) == length(2) && length(1) == length(3);
  if (!oppositeEqual) return OTHER;
  const auto lines = std::ranges::count_if(edges, &edge_t::isLine);
  if (lines == 4) {
    if (length(0) == length(1)) return diagonalsEqual ? SQUARE : RHOMBUS;
    return diagonalsEqual ? RECTANGLE : OTHER;
  }
  if (!diagonalsEqual) return OTHER;
  const int shorter = length(0) < length(1) ? 0 : 1;
  const int roundEnds = (edges[shorter].blg == HALF_CIRCLE) + (edges[shorter + 2].blg == HALF_CIRCLE);
  // Each edge must be straight or a half circle on a shorter side. A single half circle on a
  // longer side leaves 3 + 0 and gives OTHER, as does a clockwise one, whose bulge is negative.
  if (lines + roundEnds != 4) return OTHER;
  return roundEnds == 1 ? ONE_ROUND_END : TWO_ROUND_ENDS;
}

}  // namespace kavit
