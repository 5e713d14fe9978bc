// The closed outline of a straight track's copper, for checks that compare shapes.
#pragma once

#include "geometry/types.h"

namespace kavit {

// Counter-clockwise, half a track's width away from its centre line, with half circles as ends. A track
// without length gives a full circle, one without width the straight edge itself.
outline_t trackOutline(point_t p1, point_t p2, coord_t halfWidth);
// The same with ends that are half octagons.
outline_t trackOutline8(point_t p1, point_t p2, coord_t halfWidth);

constexpr double halfRatio(double a, double b) {
  return a > 0 ? b / (2 * a) : 0;
}

}  // namespace kavit
