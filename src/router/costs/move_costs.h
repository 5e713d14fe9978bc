// What a move costs: along and across a layer, onto another layer, into a rectangle, to a target. Called for
// every node.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "design/items/item.h"
#include "router/search/search_node.h"

namespace kavit {

struct router_t;

// A straight move on one layer; none where the layer does not allow it.
std::optional<int32_t> distanceCost(const router_t& router, point_t from, point_t to, int layer);
std::optional<int32_t> pathCost(const router_t& router, point_t from, int fromLayer, point_t to, int toLayer);
std::optional<int32_t> itemReachCost(const router_t& router, const box_t& box, int layer,
                                     const item_part_t& item, bool allowVia);
std::optional<int32_t> pointReachCost(const router_t& router, point_t at, int layer, const item_part_t& item,
                                      bool allowVia);
// To the nearest point of the box.
std::optional<int32_t> windowDistanceCost(const router_t& router, point_t at, const box_t& box, int layer);

struct entry_t {
  point_t point;
  int32_t cost = INFINITE_COST;
  double delay = 0;
};
// Into a rectangle from a node, and the cheapest way in from an item or from all nodes of a marker.
std::optional<entry_t> nodeEntryCost(const router_t& router, const box_t& box, int layer,
                                     const search_node_t* node);
std::optional<entry_t> seedReachCost(const router_t& router, item_part_t& from, const box_t& box, int layer);

point_t trackSnapPoint(const router_t& router, const box_t& window, const item_part_t& track, point_t at);
struct approach_t {
  point_t point;
  int32_t cost = 0;
};
approach_t lineNodeApproach(const router_t& router, const search_node_t& node, const box_t& box);

// By length and bends or records: contour prefers short ways, everything else simple ones.
bool isBetterPath(const router_t& router, double length, int count, double bestLength, int bestCount);
coord_t snapIntoRange(coord_t wanted, coord_t low, coord_t high, coord_t grid);

// Via costs of the running pass.
double spanFraction(const router_t& router, layer_span_t span);
int32_t scaledViaCost(const router_t& router, const net_t& net, double share);
int32_t viaCostFromLayer(const router_t& router, int layer);

}  // namespace kavit
