/*
 * Measures a corner by two tangents that both lead away from it, so an arc counts by its direction
 * at the corner and not by its chord.
 */
#include "geometry/corner_angle.h"

#include <cmath>
#include <numbers>

#include "geometry/edge.h"

namespace kavit {

double cornerAngle(const edge_t& prev, const edge_t& next, corner_side_t side) {
  if (prev.end != next.start) return 0;
  const real_point_t back = edgeStartTangent(reverseEdge(prev)), on = edgeStartTangent(next);
  const double lengths = std::hypot(back.x, back.y) * std::hypot(on.x, on.y);
  if (lengths <= 0.5) return 0;
  const double angle = clampedAcos((back.x * on.x + back.y * on.y) / lengths) * 180 / std::numbers::pi;
  if (angle <= 0.01 || 180 - angle <= 0.01) return 0;
  const bool left = back.x * on.y - back.y * on.x > 0;
  // East and then south gives back (-1, 0) and on (0, -1): the cross product is 1, left holds, and
  // RIGHT_TURN_WIDE turns 90 into 270.
  return left == (side == corner_side_t::RIGHT_TURN_WIDE) ? 360 - angle : angle;
}

}  // namespace kavit
