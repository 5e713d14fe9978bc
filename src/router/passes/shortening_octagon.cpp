/*
 * Builds octagons around copper and measures ways in eight directions. An octagon is kept as its
 * extent in x, y, x + y and x - y, so adding a point or growing works on four independent ranges.
 * Only corners() ties them together, when it puts the sides on the grid and cuts the box by the
 * diagonals.
 */
#include "router/passes/shortening_octagon.h"

#include <cmath>
#include <numbers>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/edge.h"
#include "geometry/grid.h"

namespace kavit {

void octagon_t::add(const edge_t& edge, point_t by) {
  const auto addMoved = [&](point_t p) { add(point_t{p.x + by.x, p.y + by.y}); };
  if (edge.isCircle()) {
    // The circle gets an octagon of its own, because growing this one by the radius would also
    // widen what was added before.
    octagon_t circle;
    const circle_t round = circleFromSegment(edge);
    circle.add({round.centre.x + by.x, round.centre.y + by.y});
    circle.grow(round.radius);
    for (size_t i = 0; i < 4; ++i) {
      low_[i] = std::min(low_[i], circle.low_[i]);
      high_[i] = std::max(high_[i], circle.high_[i]);
    }
    return;
  }
  addMoved(edge.start);
  addMoved(edge.end);
  if (!edge.isArc()) return;
  const arc_t arc = arcFromSegment(edge);
  // The two ends alone would miss how far the arc bulges.
  for (const double part : {0.25, 0.5, 0.75}) addMoved(pointAlongArc(arc, part));
}

void octagon_t::grow(double distance) {
  for (size_t i = 0; i < 4; ++i) {
    // A step of 1 straight across a diagonal side changes x + y or x - y by the root of 2, so a
    // distance of 10 moves those limits by about 14.14.
    const double reach = i < 2 ? distance : distance * std::numbers::sqrt2;
    low_[i] -= reach;
    high_[i] += reach;
  }
}

std::array<point_t, 8> octagon_t::corners(coord_t grid) const {
  std::array<coord_t, 4> low, high;
  for (size_t i = 0; i < 4; ++i) {
    low[i] = gridBelow(static_cast<coord_t>(std::floor(low_[i])), grid);
    high[i] = gridAbove(static_cast<coord_t>(std::ceil(high_[i])), grid);
  }
  const coord_t left = low[0], bottom = low[1], right = high[0], top = high[1];
  // A diagonal beyond the corner of the box is pulled back to it, and its two points fall
  // together. In a box from 0 to 10 with x + y up to 15, the north-east points are (10, 5) and (5,
  // 10); up to 25, both are (10, 10).
  const coord_t southWest = std::max(low[2], left + bottom), northEast = std::min(high[2], right + top);
  const coord_t northWest = std::max(low[3], left - top), southEast = std::min(high[3], right - bottom);
  return {{{right, northEast - right},
           {northEast - top, top},
           {top + northWest, top},
           {left, left - northWest},
           {left, southWest - left},
           {southWest - bottom, bottom},
           {bottom + southEast, bottom},
           {right, right - southEast}}};
}

octagon_t octagonOf(const item_t& item, int layer) {
  octagon_t octagon;
  // The layer is looked at for pads only; tracks and areas are taken whole.
  if (isTrack(item.kind)) {
    octagon.add(asTrack(item).edge, {});
    octagon.grow(asTrack(item).width / 2.0);
  } else if (isPadKind(item.kind)) {
    forEachShapePart(item, [&](const item_part_t& part) {
      if (part.shape && part.layers.contains(layer))
        for (const edge_t& edge : part.shape->outline) octagon.add(edge, asPad(item).position);
      return false;
    });
  } else if (isArea(item.kind)) {
    for (const outline_t& outline : asArea(item).outline)
      for (const edge_t& edge : outline) octagon.add(edge, {});
  }
  return octagon;
}

octagon_t octagonAround(const design_t& design, const track_item_t& track, const item_t& obstacle) {
  if (obstacle.kind == item_kind_t::board_outline || obstacle.kind == item_kind_t::routing_area) return {};
  const int layer = track.layers.low;
  octagon_t around = octagonOf(obstacle, layer);
  const coord_t spacing =
      spacingBetween(design, track.kind, track.net(), obstacle.kind, obstacle.net(), layer);
  // For a width of 9 and a spacing of 6 this is 5 + 6 = 11. A negative spacing counts as none.
  if (!around.isEmpty()) around.grow((track.width + 1) / 2 + std::max(spacing, 0));
  return around;
}

double wayLength(point_t from, point_t to) {
  const double dx = std::abs(double{1} * to.x - from.x), dy = std::abs(double{1} * to.y - from.y);
  // The shorter side is covered diagonally and the rest straight: 30 by 10 gives 20 + 14.14 =
  // 34.14.
  return std::max(dx, dy) + (std::numbers::sqrt2 - 1) * std::min(dx, dy);
}

bool isOneWay(point_t from, point_t to) {
  const int64_t dx = std::abs(int64_t{to.x} - from.x), dy = std::abs(int64_t{to.y} - from.y);
  return dx == 0 || dy == 0 || std::abs(dx - dy) <= 1;
}

}  // namespace kavit
