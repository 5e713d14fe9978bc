// Takes loops out of a way that runs beside another one: where it turned tightly, it crosses itself.
#pragma once

#include <vector>

#include "design/items/layer_span.h"
#include "geometry/coordinate.h"
#include "geometry/types.h"

namespace kavit {

struct route_segment_t {
  edge_t edge;
  layer_t layer = 0;
  friend bool operator==(const route_segment_t&, const route_segment_t&) = default;
};
// In the order of travel. Where the layer changes there will be a via.
using route_segments_t = std::vector<route_segment_t>;

// The edge with one end replaced. An arc that is cut beyond its other end would lead round its whole circle:
// it becomes straight.
edge_t cutWay(const edge_t& edge, bool atStart, point_t at);
// Two segments that cross are cut there, and what lies between them goes, unless it leads farther away.
void removeRouteLoops(route_segments_t& segments, coord_t farthest = MAXCOORD);

}  // namespace kavit
