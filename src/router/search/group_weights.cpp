/*
 * Weighs the connected groups of a net by adding up the weights of their items. Junctions and
 * connections count nothing, planes count by area, and other items by their layers and exits. The
 * sums are written into the groups.
 */
#include "router/search/group_weights.h"

#include <algorithm>
#include <bit>

#include "design/connectivity/net_walk.h"
#include "design/items/item_geometry.h"
#include "router/search/search.h"
#include "router/search/search_node.h"

namespace kavit {

namespace {

double areaOf(const box_t& box) {
  return (double{1} * box.ur.x - box.ll.x) * (double{1} * box.ur.y - box.ll.y);
}

int32_t planeWeight(const item_t& plane, const box_t& board) {
  const double whole = areaOf(board);
  // The share of the board is spread over the range of int32_t: a plane on half the board gives
  // 1073741823. Capping at the board's area keeps the conversion in range, and a board without
  // area gives the highest weight instead of a division by zero.
  return whole > 0 ? static_cast<int32_t>(std::min(areaOf(plane.box), whole) / whole * INT32_MAX) : INT32_MAX;
}

int32_t weightOf(const search_t& search, const item_t& item) {
  const cost_settings_t& settings = search.settings;
  int64_t layers = 0;
  for (int layer = item.layers.low; layer <= item.layers.high; ++layer)
    layers += search.design.layers[layer].carriesNets();
  const int exits = std::popcount(static_cast<unsigned>(entrySides(item) & ALL_SIDES));
  const int64_t weight = settings.itemWeightBase + layers * settings.itemWeightPerLayer + exits;
  return static_cast<int32_t>(std::clamp<int64_t>(weight, 0, INT32_MAX));
}

}  // namespace

int32_t itemRouteWeight(const search_t& search, const item_t& item) {
  if (item.kind == item_kind_t::junction || item.kind == item_kind_t::connection) return 0;
  if (item.kind == item_kind_t::power_plane) return planeWeight(item, designExtents(search.design));
  return weightOf(search, item);
}

void computeGroupWeights(search_t& search, net_t& net) {
  for (group_t* group = net.groups; group; group = group->next) {
    group->weight = 0;
    for (const item_t* item = group->root; item; item = nextItemInGroup(*item))
      group->weight = addCost(group->weight, itemRouteWeight(search, *item));
  }
}

}  // namespace kavit
