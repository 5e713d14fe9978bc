// What it costs to enter a rectangle of free space, and where the way then crosses its border.
#pragma once

#include <cstdint>
#include <optional>

#include "design/items/item.h"
#include "router/search/search_node.h"

namespace kavit {

struct search_t;

struct entry_t {
  point_t point;
  int32_t cost = INFINITE_COST;
  double delay = 0;
};
// Into a rectangle from a node, and the cheapest way in from an item or from all nodes of a marker.
std::optional<entry_t> nodeEntryCost(const search_t& search, const box_t& box, int layer,
                                     const search_node_t* node);
std::optional<entry_t> seedReachCost(const search_t& search, item_part_t& from, const box_t& box, int layer);

point_t trackSnapPoint(const search_t& search, const box_t& window, const item_part_t& track, point_t at);
struct approach_t {
  point_t point;
  int32_t cost = 0;
};
approach_t lineNodeApproach(const search_t& search, const search_node_t& node, const box_t& box);

}  // namespace kavit
