#include "router/search/best_first_search.h"

#include <algorithm>
#include <limits>

#include "router/router.h"
#include "router/search/expansion.h"
#include "router/search/node_store.h"
#include "runtime/program/user_interface.h"

namespace kavit {

bool startSearch(router_t& router, group_t& source, int effortMode) {
  resetNodeStore(router, effortMode);
  seedSearch(router, source);
  return storedNodes(router) > 0;
}

search_progress_t continueSearch(router_t& router, int steps) {
  int32_t leastEstimate = INFINITE_COST;
  for (; steps > 0; --steps) {
    search_node_t* node = popBestNode(router);
    if (!node) return {route_result_t::exhausted};
    ++router.work;
    leastEstimate = std::min(leastEstimate, node->estimate);
    // What cannot beat the best target is passed over: the order is not that of the estimates alone.
    const bool canWin = !boundReached(router, node->cost, node->estimate);
    if ((canWin && searchShouldStop(router, *node)) || checkInterrupt()) return {route_result_t::retry};
    if (canWin) router.followers.tell(&route_progress_t::nodeExpands, router, *node);
    if (!canWin)
      node->closed = true;
    else if (isSpecialNode(node->kind))
      expandSpecialNode(router, *node);
    else
      expandSearchNode(router, *node);
    // What led nowhere makes room for others. Seeds stay: a path is traced back to them.
    if (node->closed && !node->marker && (!node->origin || isMarker(node->origin)))
      discardSearchNode(router, node);
  }
  return {std::nullopt, leastEstimate};
}

route_result_t finishSearch(router_t& router) {
  return continueSearch(router, std::numeric_limits<int>::max()).result.value_or(route_result_t::retry);
}

route_result_t exploreWays(router_t& router, group_t& source, int effortMode) {
  return startSearch(router, source, effortMode) ? finishSearch(router) : route_result_t::givenUp;
}

}  // namespace kavit
