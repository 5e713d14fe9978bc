/*
 * Turns the costs of the search into prices for lengths, corners, crowded pins and conflicts.
 * Lengths and corners are worked out once, when the prices are made, so later changes of options
 * or of the current net need a new object. Conflict prices are asked for item by item and stop at
 * BLOCKED_WAY.
 */
#include "router/path/way_prices.h"

#include <algorithm>
#include <cstdlib>

#include "checks/clearance_check.h"
#include "router/search/crossing_prices.h"
#include "router/search/move_costs.h"
#include "router/search/regions/free_rect_set.h"
#include "router/search/search.h"

namespace kavit {

namespace {

// In track widths of detour. Along obstacles a short way counts for more than a plain one.
constexpr int CORNER = 20, CORNER_ALONG_OBSTACLES = 2, CROWDED_PIN = 80;

int64_t perUnit(const search_t& search, point_t move, int layer) {
  const auto cost = distanceCost(search, {0, 0}, move, layer);
  // A cost of 15000 for 10000 units gives 150. The price is at least 1, so no length is free, and
  // 100 where the search has no cost for the move.
  return cost ? std::max<int64_t>(int64_t{100} * *cost / std::max(move.x, move.y), 1) : 100;
}

}  // namespace

way_prices_t::way_prices_t(const search_t& search)
    : bend_((search.design.options.contour ? CORNER_ALONG_OBSTACLES : CORNER) * int64_t{100} *
            search.current.maxWidth),
      crowdedPin_(CROWDED_PIN * int64_t{100} * search.current.maxWidth) {
  constexpr coord_t SAMPLE = 10000;
  const layer_table_t& layers = search.design.layers;
  for (size_t layer = layers.first; layer <= layers.last; ++layer) {
    // The first index is the flag that along() takes: 0 for upright, 1 for level.
    along_[0][layer] = perUnit(search, {0, SAMPLE}, static_cast<int>(layer));
    along_[1][layer] = perUnit(search, {SAMPLE, 0}, static_cast<int>(layer));
  }
}

int64_t way_prices_t::move(point_t from, point_t to, int layer) const {
  // Widened before subtracting, as the difference of two far coordinates may not fit their own
  // type.
  return std::abs(int64_t{to.x} - from.x) * along(layer, true) +
         std::abs(int64_t{to.y} - from.y) * along(layer, false);
}

int64_t crossingPrice(const search_t& search, const item_t& other) {
  const tool_options_t& options = search.design.options;
  const crossing_t crossing = conflictPrice(search, other);
  const bool isPossible = crossing.level < BLOCKED && (options.errors || options.pushing);
  // The 1 keeps a permitted crossing above 0 even if its price is 0, so that links can tell that
  // they cross something.
  return isPossible ? int64_t{100} * crossing.price + 1 : BLOCKED_WAY;
}

int64_t conflictsPrice(search_t& search, item_part_t& part) {
  int64_t price = 0;
  forEachConflict(search.design, part, [&](const item_t& other) {
    // The sum is cut off at BLOCKED_WAY, far enough below the limit of the type that adding two
    // such prices cannot overflow.
    price = std::min(price + crossingPrice(search, other), BLOCKED_WAY);
    return price >= BLOCKED_WAY;
  });
  return price;
}

}  // namespace kavit
