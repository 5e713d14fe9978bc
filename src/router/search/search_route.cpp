#include "router/path/traceback.h"
#include "router/search/best_first_search.h"
#include "router/search/node_store.h"

namespace kavit {

found_route_t searchRoute(router_t& router, group_t& source, int effortMode) {
  found_route_t found;
  found.result = exploreWays(router, source, effortMode);
  if (!reachedTargets(router).empty()) found = traceBestPath(router, reachedTargets(router));
  deleteSearchMarkers(router);
  return found;
}

}  // namespace kavit
