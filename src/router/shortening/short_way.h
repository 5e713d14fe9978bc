// The shortest way for a track between two shores of a net's copper. Shortening asks for it for every run of
// tracks.
#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

#include "router/shortening/octagon.h"
#include "router/shortening/shore.h"

namespace kavit {

// What a corner may cost, as a part of the track's width. A change must be worth as much.
constexpr double BEND_PRICE = 0.1;

// A track or via of another net. It may be gone one day, and the way clear.
struct copper_place_t {
  const net_t* net;
  edge_t edge;  // of a via: twice its centre
  friend bool operator==(const copper_place_t&, const copper_place_t&) = default;
};

std::optional<copper_place_t> placeOf(const item_t& item);  // nothing for what always stays

struct way_request_t {
  net_t& net;
  coord_t width = 0;
  layer_t layer = 0;
  shore_t from, to;
  std::vector<point_t> corners;    // where it may well turn
  std::vector<octagon_t> keepOff;  // besides what the board shows
  double limit = 0;                // of length and price of the corners: others are not wanted
  const std::unordered_set<const net_t*>* crossable = nullptr;  // their tracks would give way
};

struct short_way_t {
  wire_foot_t from, to;
  layer_t layer = 0;
  std::vector<point_t> points;
  double price = 0;  // as in the limit
};

// Adds what else might make room to `met`.
std::optional<short_way_t> findShortWay(design_t& design, const way_request_t& request,
                                        std::vector<copper_place_t>& met);

}  // namespace kavit
