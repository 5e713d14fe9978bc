#include "router/search/best_first_search.h"

#include "router/router.h"
#include "router/search/expansion.h"
#include "router/search/node_store.h"
#include "runtime/user_interface.h"

namespace kavit {

route_result_t exploreWays(router_t& router, group_t& source, int effortMode) {
  resetNodeStore(router, effortMode);
  seedSearch(router, source);
  if (storedNodes(router) == 0) return route_result_t::givenUp;
  while (search_node_t* node = popBestNode(router)) {
    // What cannot beat the best target is passed over: the order is not that of the estimates alone.
    const bool canWin = !boundReached(router, node->cost, node->estimate);
    if ((canWin && searchShouldStop(router, *node)) || checkInterrupt()) return route_result_t::retry;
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
  return route_result_t::exhausted;
}

}  // namespace kavit
