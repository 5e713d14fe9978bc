// The least distance between two edges and where it is. Spacing checks and the router ask for it at every
// obstacle.
#pragma once

#include "geometry/edge.h"
#include "geometry/types.h"

namespace kavit {

struct edge_distance_t {
  coord_t distance = NO_DISTANCE;
  point_t first, second;  // the nearest point on each edge; the same point when they meet
};

// Between centre lines: widths are the caller's matter.
edge_distance_t centreLineDistance(const edge_t& e1, const edge_t& e2);
inline coord_t segmentDistance(point_t a1, point_t a2, point_t b1, point_t b2) {
  return centreLineDistance(lineSegment(a1, a2), lineSegment(b1, b2)).distance;
}

}  // namespace kavit
