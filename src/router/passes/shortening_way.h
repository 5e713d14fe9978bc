// The shortest way for a track between two pieces of a net's copper on one layer. Shortening asks it for
// every run of tracks.
#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

#include "router/passes/shortening_octagon.h"
#include "router/passes/shortening_wiring.h"

namespace kavit {

// What a way may begin or end at: nodes, and tracks between two of them.
struct shore_t {
  struct piece_t {
    wire_foot_t foot;  // a node, or the track with one of its ends
    point_t end;       // the other end of the track
  };
  std::vector<piece_t> pieces;
};

struct short_way_t {
  wire_foot_t from, to;
  std::vector<point_t> points;
};

struct way_request_t {
  net_t& net;
  coord_t width = 0;
  int layer = 0;
  const shore_t &from, &to;
  const std::vector<point_t>& corners;    // where it may well turn
  const std::vector<octagon_t>& keepOff;  // besides what the board shows
  double limit = 0;                       // longer ways are not wanted
  double bend = 0;                        // as much length a corner may cost
};
// Tells which nets were met on the way.
std::optional<short_way_t> findShortWay(design_t& design, const way_request_t& request,
                                        std::unordered_set<const net_t*>& inTheWay);

}  // namespace kavit
