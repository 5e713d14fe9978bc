#include "router/search/best_first_search.h"

#include <algorithm>
#include <limits>

#include "router/search/expansion.h"
#include "router/search/node_store.h"
#include "router/search/search.h"
#include "runtime/program/user_interface.h"

namespace kavit {

int effortModeOf(int effort) {
  constexpr int HIGHEST_EFFORT = 10;
  return std::clamp(effort, 1, HIGHEST_EFFORT) + HIGHEST_EFFORT_MODE - HIGHEST_EFFORT;
}

bool startSearch(search_t& search, group_t& source, int effortMode) {
  resetNodeStore(search, effortMode);
  seedSearch(search, source);
  return storedNodes(search) > 0;
}

search_progress_t continueSearch(search_t& search, int steps) {
  int32_t leastEstimate = INFINITE_COST;
  for (; steps > 0; --steps) {
    search_node_t* node = popBestNode(search);
    if (!node) return {route_result_t::exhausted};
    ++search.work;
    leastEstimate = std::min(leastEstimate, node->estimate);
    // What cannot beat the best target is passed over: the order is not that of the estimates alone.
    const bool canWin = !boundReached(search, node->cost, node->estimate);
    if ((canWin && searchShouldStop(search, *node)) || checkInterrupt()) return {route_result_t::retry};
    if (canWin) search.news.nodeExpands(search, *node);
    if (!canWin)
      node->closed = true;
    else if (isSpecialNode(node->kind))
      expandSpecialNode(search, *node);
    else
      expandSearchNode(search, *node);
    // What led nowhere makes room for others. Seeds stay: a path is traced back to them.
    if (node->closed && !node->marker && (!node->origin || isMarker(node->origin)))
      discardSearchNode(search, node);
  }
  return {std::nullopt, leastEstimate};
}

route_result_t finishSearch(search_t& search) {
  return continueSearch(search, std::numeric_limits<int>::max()).result.value_or(route_result_t::retry);
}

route_result_t exploreWays(search_t& search, group_t& source, int effortMode) {
  return startSearch(search, source, effortMode) ? finishSearch(search) : route_result_t::givenUp;
}

}  // namespace kavit
