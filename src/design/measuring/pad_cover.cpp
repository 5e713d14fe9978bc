#include "design/measuring/pad_cover.h"

#include <algorithm>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/edge.h"
#include "geometry/line_equation.h"
#include "geometry/shape.h"

namespace kavit {

namespace {

constexpr int MOST_STEPS = 16;
constexpr coord_t ROUNDED = 2;  // by so much the outline of a turned pad may lie farther in

// How far a round end may move from one point towards another and stay within an outline around the position;
// negative when it is not within it at the start. Each step takes the room that the end has there.
double wayWithin(const outline_t& outline, point_t position, point_t from, point_t to, coord_t half) {
  const double length = pointDistanceD(from, to);
  double way = -1;
  for (int step = 0; step < MOST_STEPS && way < length; ++step) {
    const point_t at = way > 0 ? pointTowards(from, to, way) : from;
    const coord_t room = ROUNDED - pointEdgesDistance(pointDelta(position, at), outline) - half;
    if (room < 0 || (room == 0 && way >= 0)) break;
    way = std::max(way, 0.0) + room;
    if (length == 0) break;
  }
  return std::min(way, length);
}

double coveredWay(const design_t& design, const track_item_t& track, point_t from, point_t to) {
  double covered = -1;
  design.tree.visit({from, from}, track.layers, [&](const item_part_t& part) {
    if (!isPadKind(part.kind) || part.item->net() != track.net()) return false;
    const item_part_t& record = part.ownsShape || !part.shapeOwner ? part : *part.shapeOwner;
    const pad_shape_t* shape = record.shape ? record.shape : part.item->shape;
    if (shape)
      covered =
          std::max(covered, wayWithin(shape->outline, asPad(*part.item).position, from, to, track.width / 2));
    return false;
  });
  return covered;
}

}  // namespace

std::optional<edge_t> trackBeyondPads(const design_t& design, const track_item_t& track) {
  edge_t edge = track.edge;
  if (!edge.isLine()) return edge;
  const double atStart = coveredWay(design, track, edge.start, edge.end);
  const double atEnd = coveredWay(design, track, edge.end, edge.start);
  if (std::max(atStart, 0.0) + std::max(atEnd, 0.0) >= pointDistanceD(edge.start, edge.end) &&
      std::max(atStart, atEnd) >= 0)
    return std::nullopt;
  if (atStart > 0) edge.start = pointTowards(track.edge.start, track.edge.end, atStart);
  if (atEnd > 0) edge.end = pointTowards(track.edge.end, track.edge.start, atEnd);
  return edge;
}

}  // namespace kavit
