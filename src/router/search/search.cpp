/*
 * Ties the search to the board, costs and run state that others own, gives it stores and targets
 * of its own for both ends, and works out its bounds and the order of its layers.
 */
#include "router/search/search.h"

#include <algorithm>
#include <tuple>

#include "design/items/item_geometry.h"
#include "router/search/node_store.h"
#include "router/search/targets.h"
#include "runtime/program/program_options.h"

namespace kavit {

search_t::search_t(design_t& d, push_engine_t& p, const cost_settings_t& s, pass_costs_t& c, run_state_t& r,
                   search_news_t& n)
    : design(d),
      push(p),
      settings(s),
      costs(c),
      run(r),
      news(n),
      lazyVias(programOptions().lazyVias),
      traceLetter(programOptions().traceLetter),
      store(std::make_unique<node_store_t>(*this)),
      targets(std::make_unique<search_targets_t>()),
      otherStore(std::make_unique<node_store_t>(*this)),
      otherTargets(std::make_unique<search_targets_t>()) {}

// Defined here because the header only declares the node store and the targets, and unique_ptr
// needs the complete types to delete them.
search_t::~search_t() = default;

box_t boardBox(const search_t& search) {
  return search.run.board ? *search.run.board : designExtents(search.design);
}

void rankLayers(search_t& search) {
  const layer_table_t& layers = search.design.layers;
  std::vector<int> order;
  for (int layer = layers.first; layer <= layers.last; ++layer) order.push_back(layer);
  const auto key = [&](int layer) {
    const int64_t own = search.current.trackArea[static_cast<size_t>(layer)];
    // False sorts before true: routed layers lead, and among them those where the net's track area
    // is not 0. Occupancy decides only between equal areas.
    return std::tuple(!layers[layer].isRouted(), own == 0, own,
                      search.layerOccupancy[static_cast<size_t>(layer)]);
  };
  std::ranges::stable_sort(order, {}, key);
  // Ranks start at 1: the order {2, 0, 1} gives layer 2 rank 1, layer 0 rank 2 and layer 1 rank 3.
  for (size_t i = 0; i < order.size(); ++i)
    search.layerRank[static_cast<size_t>(order[i])] = static_cast<int>(i) + 1;
}

}  // namespace kavit
