/*
 * Describes copper by octagons and tells where a track can pass it. An octagon is kept as four
 * ranges, so adding a point widens them and growing moves their limits apart. Obstacles are grown
 * by half the track's width and the spacing, which lets a track be treated as a line without
 * width. The corners of the grown shapes are then the places where a way can turn.
 */
#include "router/shortening/octagon.h"

#include <cmath>
#include <numbers>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/edge.h"
#include "geometry/grid.h"
#include "geometry/shape.h"

namespace kavit {

void octagon_t::add(const edge_t& edge, point_t by) {
  const auto addMoved = [&](point_t p) { add(point_t{p.x + by.x, p.y + by.y}); };
  if (edge.isCircle()) {
    // The circle needs an octagon of its own, since growing this one would also push out the sides
    // that other edges have set.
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
  for (const double part : {0.25, 0.5, 0.75}) addMoved(pointAlongArc(arc, part));
}

void octagon_t::grow(double distance) {
  for (size_t i = 0; i < 4; ++i) {
    // Moving a slanting side outwards by some distance changes x + y or x - y by that distance
    // times the root of two: for 10 it is about 14.14.
    const double reach = i < 2 ? distance : distance * std::numbers::sqrt2;
    low_[i] -= reach;
    high_[i] += reach;
  }
}

std::array<point_t, 8> octagon_t::corners(coord_t grid) const {
  std::array<coord_t, 4> low, high;
  for (size_t i = 0; i < 4; ++i) {
    // Low limits are rounded down and high ones up, so that rounding never cuts into the octagon.
    low[i] = gridBelow(static_cast<coord_t>(std::floor(low_[i])), grid);
    high[i] = gridAbove(static_cast<coord_t>(std::ceil(high_[i])), grid);
  }
  const coord_t left = low[0], bottom = low[1], right = high[0], top = high[1];
  // A slanting side that lies beyond the corner of the rectangle is pulled back to it, and its two
  // ends then coincide. With left and bottom at 0 and a low x + y of -5, both become (0, 0).
  const coord_t southWest = std::max(low[2], left + bottom), northEast = std::min(high[2], right + top);
  const coord_t northWest = std::max(low[3], left - top), southEast = std::min(high[3], right - bottom);
  // The order matters: entries 0 and 1, 2 and 3, and so on are the two ends of one slanting side,
  // and way_search_t takes every second entry to get one for each.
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

namespace {

// What sticks into the area that an outline surrounds: its cut-outs and the corners that point inwards.
void addIntrusions(const area_item_t& area, std::vector<octagon_t>& shapes) {
  for (const outline_t& hole : area.holes) {
    octagon_t& shape = shapes.emplace_back();
    for (const edge_t& edge : hole) shape.add(edge, {});
  }
  for (const outline_t& outline : area.outline) {
    const int orientation = edgesOrientation(outline);
    for (size_t i = 0; i < outline.size(); ++i) {
      const edge_t &before = outline[i], &after = outline[(i + 1) % outline.size()];
      const int64_t turn = crossProduct(before.start, before.end, after.end);
      // A corner that turns against the orientation of the whole outline points inwards. It
      // becomes an octagon of a single point, which does not count as empty and so gets its size
      // when it is grown.
      if (turn != 0 && (turn > 0) != (orientation > 0)) shapes.emplace_back(before.end, before.end);
    }
  }
}

}  // namespace

std::vector<octagon_t> octagonsAround(const design_t& design, const track_item_t& track,
                                      const item_t& obstacle) {
  const int layer = track.layers.low;
  std::vector<octagon_t> shapes;
  if (obstacle.kind == item_kind_t::board_outline || obstacle.kind == item_kind_t::routing_area)
    addIntrusions(asArea(obstacle), shapes);
  else
    shapes.push_back(octagonOf(obstacle, layer));
  const coord_t spacing =
      spacingBetween(design, track.kind, track.net(), obstacle.kind, obstacle.net(), layer);
  std::erase_if(shapes, [](const octagon_t& shape) { return shape.isEmpty(); });
  // Half of an odd width is rounded up, and a negative spacing counts as none: a width of 25 with
  // a spacing of 20 grows the shape by 33.
  for (octagon_t& shape : shapes) shape.grow((track.width + 1) / 2 + std::max(spacing, 0));
  return shapes;
}

bool mayLeave(int sides, point_t from, point_t turn, point_t to) {
  if (sides == ALL_SIDES) return true;
  // A way of one piece may have its turn at the very point it leaves from, and then the direction
  // comes from the other end. A piece to the upper right needs both RIGHT and TOP.
  const point_t next = turn == from ? to : turn;
  const int needed = (next.x < from.x ? LEFT : 0) | (next.x > from.x ? RIGHT : 0) |
                     (next.y < from.y ? BOTTOM : 0) | (next.y > from.y ? TOP : 0);
  return (sides & needed) == needed;
}

}  // namespace kavit
