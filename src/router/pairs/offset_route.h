// The way beside a chain of tracks, at the distance that the rules ask for: of a net that follows another
// one, or of a shield round a signal.
#pragma once

#include <optional>
#include <vector>

#include "design/items/item.h"
#include "router/pairs/route_loops.h"

namespace kavit {

struct design_t;

enum class route_side_t { left = -1, right = 1 };
constexpr route_side_t otherSide(route_side_t side) {
  return side == route_side_t::left ? route_side_t::right : route_side_t::left;
}

// One track of the guide as the new route passes it.
struct guide_track_t {
  const item_t* track = nullptr;
  edge_t edge;                              // in the direction of travel
  const item_t* node = nullptr;             // what stands at its start, if that is no track
  route_side_t side = route_side_t::right;  // on which the new route runs
};

// Where the way leads from and to. Its first and last segments pass through these points where they lie on
// the way's side of the guide and not nearer than the rules allow; else the way turns towards them. Without
// them it keeps to the rules all along.
struct route_ends_t {
  std::optional<point_t> start, end;
  bool joinsSoon = false;  // ends far from the guide keep away from it no longer than they must
  bool isRing = false;     // goes round the guide, and may cross itself where that comes near itself
};

route_segments_t offsetRouteAlong(const design_t& design, const net_t& net,
                                  const std::vector<guide_track_t>& guide, const route_ends_t& ends);

// Signed: positive on the right of the line or circle that carries the edge.
double distanceToEdge(point_t point, const edge_t& edge);
// How far beyond a node of the guide the net has to turn to get round it.
coord_t clearanceAtNode(const design_t& design, const net_t& net, const guide_track_t& guide);

}  // namespace kavit
