#include "router/path/node_chain.h"

#include <algorithm>
#include <optional>

#include "router/search/delay_window.h"
#include "router/search/entry_costs.h"
#include "router/search/expansion.h"
#include "router/search/node_store.h"
#include "router/search/search.h"

namespace kavit {

namespace {

using chain_t = std::vector<chain_node_t>;

bool isInChain(const chain_t& chain, const search_node_t* node) {
  return std::ranges::any_of(chain, [node](const chain_node_t& link) { return link.node == node; });
}

// Of the nodes through which the search came into a region the one from which a point in it is cheapest to
// reach. Where delays count, a way that arrives in time is better than a cheap one.
const search_node_t* cheapestMarkedNode(const search_t& search, const search_marker_t& region, point_t at,
                                        const chain_t& chain) {
  const search_node_t* best = nullptr;
  int32_t bestCost = INFINITE_COST;
  bool bestInTime = true;
  for (const search_node_t* node : region.nodes) {
    if (isInChain(chain, node)) continue;
    if (node->kind == node_kind_t::targetVia) return node;
    const std::optional<entry_t> entry = nodeEntryCost(search, {at, at}, region.layers.low, node);
    const int32_t cost = entry ? entry->cost : INFINITE_COST;
    const bool inTime = delaySatisfied(search, *node);
    bool isBetter = !best || (inTime == bestInTime && cost < bestCost);
    if (best && search.delay.active) {
      if (isSeed(node->kind) != isSeed(best->kind))
        isBetter = isSeed(node->kind);
      else if (inTime != bestInTime)
        isBetter = inTime;
    }
    if (!isBetter) continue;
    best = node;
    bestCost = cost;
    bestInTime = inTime;
  }
  return best;
}

// The search entered each node from the node that was cheapest at the time. It may be another one by now.
void updateEntries(const search_t& search, chain_t& chain) {
  for (size_t i = chain.size() - 1; i-- > 0;) {
    const search_node_t& node = *chain[i].node;
    if (node.kind == node_kind_t::diagonalStart || node.kind == node_kind_t::diagonalEnd ||
        isViaNode(node.kind))
      continue;
    search_node_t from = *chain[i + 1].node;
    from.entry = chain[i + 1].entry;
    const box_t range = centreLineRange(search, node.box, node.openSides, node.layer);
    if (const auto entry = nodeEntryCost(search, range, node.layer, &from)) chain[i].entry = entry->point;
  }
}

}  // namespace

chain_t buildNodeChain(search_t& search, const search_node_t& target) {
  chain_t chain;
  for (const search_node_t* node = &target;;) {
    chain.push_back({node, node->entry});
    if (isSeed(node->kind)) break;
    node = isMarker(node->origin) ? cheapestMarkedNode(search, asMarker(*node->origin), node->entry, chain)
                                  : findCheapestSeed(search, *node);
    if (!node) return {};
  }
  if (search.delay.active) updateEntries(search, chain);
  return chain;
}

}  // namespace kavit
