// What a move costs: along and across a layer, onto another layer, to a target. Called for every node.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "design/items/item.h"
#include "router/search/search_node.h"

namespace kavit {

struct search_t;

// A straight move on one layer; none where the layer does not allow it.
std::optional<int32_t> distanceCost(const search_t& search, point_t from, point_t to, int layer);
std::optional<int32_t> pathCost(const search_t& search, point_t from, int fromLayer, point_t to, int toLayer);
// The least that it costs to reach an item.
std::optional<int32_t> itemReachCost(const search_t& search, const box_t& box, int layer,
                                     const item_part_t& item, bool allowVia);
std::optional<int32_t> pointReachCost(const search_t& search, point_t at, int layer, const item_part_t& item,
                                      bool allowVia);
// A straight move to the nearest point of the box.
std::optional<int32_t> windowDistanceCost(const search_t& search, point_t at, const box_t& box, int layer);

struct gaps_t {
  int64_t x = 0, y = 0;
};
constexpr gaps_t gapsBetween(const box_t& a, const box_t& b) {
  return {std::max({int64_t{0}, int64_t{b.ll.x} - a.ur.x, int64_t{a.ll.x} - b.ur.x}),
          std::max({int64_t{0}, int64_t{b.ll.y} - a.ur.y, int64_t{a.ll.y} - b.ur.y})};
}
// The same for a search that asks it about many items: what does not depend on the item is looked up once.
class reach_costs_t {
 public:
  reach_costs_t(const search_t& search, int layer, bool allowVia, bool freeVias = false);

  // Over gaps of that size, to an item whose layers have these directions. `viaShare` is the share of the via
  // cost that a via from the layer to the item's nearest one takes; it counts where the item is on other
  // layers. INFINITE_COST when the item cannot be reached.
  int32_t operator()(gaps_t gaps, bool onLayer, int directions, double viaShare) const;
  // No item beyond such gaps costs less. Quicker than the cost itself.
  int64_t least(gaps_t gaps) const { return costsItsLength_ ? gaps.x + gaps.y - ROUNDED_OFF : 0; }
  // Nothing beyond gaps of that size can be reached at that cost.
  gaps_t farthestGaps(int32_t cost, double lowestViaShare) const;

 private:
  int64_t wrongWayCost(int64_t length) const { return length / 100 * wrongWay_; }
  int64_t wrongWayLength(int64_t cost) const;

  char direction_;
  bool vias_ = false;
  int boardDirections_;
  int64_t wrongWay_, anyAngle_, unbiased_;
  // From a layer without direction to another one. Counting two keeps a search short, but hides better ways
  // from it once it has found one.
  int viasAway_;
  static constexpr int64_t ROUNDED_OFF = 200;
  bool costsItsLength_;  // a way costs at least as much as it is long, but for what is rounded off
  int64_t ownVia_ = 0, fullVia_ = 0;
};

coord_t snapIntoRange(coord_t wanted, coord_t low, coord_t high, coord_t grid);

// Via costs of the running pass.
double spanFraction(const search_t& search, layer_span_t span);
int32_t scaledViaCost(const search_t& search, const net_t& net, double share);
int32_t viaCostFromLayer(const search_t& search, int layer);

}  // namespace kavit
