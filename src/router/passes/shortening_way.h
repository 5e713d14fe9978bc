// The shortest way for a track between two shores of a net's copper. Shortening asks it for every run of
// tracks.
#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

#include "router/passes/shortening_octagon.h"
#include "router/passes/shortening_shore.h"

namespace kavit {

// What a corner may cost, as a part of the track's width. A change must be worth as much.
constexpr double BEND_PRICE = 0.1;

struct way_request_t {
  net_t& net;
  coord_t width = 0;
  int layer = 0;
  shore_t from, to;
  std::vector<point_t> corners;    // where it may well turn
  std::vector<octagon_t> keepOff;  // besides what the board shows
  double limit = 0;                // of length and price of the corners: others are not wanted
};

struct short_way_t {
  wire_foot_t from, to;
  std::vector<point_t> points;
};

// Tells which nets were met on the search.
std::optional<short_way_t> findShortWay(design_t& design, const way_request_t& request,
                                        std::unordered_set<const net_t*>& inTheWay);

}  // namespace kavit
