// Where a way for a track can begin or end: all copper of a net on one layer that is joined already.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

// A place on the copper: a node of the net's wiring, or within one of its tracks.
struct wire_foot_t {
  point_t at;
  int node = -1, wire = -1;
  int sides = ALL_SIDES;  // open to tracks
};
// A node, or a track from the foot to its other end.
struct shore_piece_t {
  wire_foot_t foot;
  point_t end;
};
using shore_t = std::vector<shore_piece_t>;  // nodes come first: they stand for the ends of tracks

struct near_foot_t {
  double distance = NO_DISTANCE;
  wire_foot_t foot;
};
// The nearest place; as far away as can be when there is none.
near_foot_t nearestFoot(const shore_t& shore, point_t at);

// Those from which a way shorter than `limit` may lead to the other shore.
shore_t piecesNear(const shore_t& shore, const shore_t& other, double limit);
// Those that can be the nearest one to a point within reach of the centre.
shore_t piecesNear(const shore_t& shore, point_t centre, double reach);

}  // namespace kavit
