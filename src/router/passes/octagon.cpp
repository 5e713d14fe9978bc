#include "router/passes/octagon.h"

#include <numbers>

#include "design/items/item_geometry.h"
#include "design/records/pad_shapes.h"
#include "geometry/edge.h"
#include "geometry/shape.h"

namespace kavit {

void octagon_t::add(const edge_t& edge, point_t by) {
  const auto addMoved = [&](point_t p) { add(point_t{p.x + by.x, p.y + by.y}); };
  if (edge.isCircle()) {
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
    const double reach = i < 2 ? distance : distance * std::numbers::sqrt2;
    low_[i] -= reach;
    high_[i] += reach;
  }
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

}  // namespace kavit
