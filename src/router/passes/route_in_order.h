// Routes one connection of a net. In one with a pin order the signal then still reaches the pins one after
// the other, and its stubs are no longer than they may be.
#pragma once

#include <vector>

#include "router/passes/pending_groups.h"
#include "router/search/best_first_search.h"

namespace kavit {

constexpr bool isRouted(route_result_t result) {
  return result == route_result_t::routed || result == route_result_t::withConflicts;
}

// From a group that pickSourceGroup has chosen.
route_result_t routeInOrder(router_t& router, group_t& source, int effortMode,
                            const terminal_pair_t& terminals, std::vector<item_t*>& newItems);

}  // namespace kavit
