#include "router/path/traceback.h"
#include "router/router.h"
#include "router/search/best_first_search.h"
#include "router/search/node_store.h"

namespace kavit {

namespace {

constexpr int MOST_SEARCHES = 12;  // for one connection

}  // namespace

found_route_t searchRoute(router_t& router, group_t& source, int effortMode) {
  found_route_t found;
  router.store->barred.clear();
  // Where no track fits through what the search took for a way, it looks for another one.
  for (int searches = 0; searches < MOST_SEARCHES && found.path.empty(); ++searches) {
    route_result_t result = exploreWays(router, source, effortMode);
    if (result == route_result_t::exhausted && reachedTargets(router).empty() &&
        router.design.options.errors) {
      router.expansion.crossesFromClearance = true;
      result = exploreWays(router, source, effortMode);
      router.expansion.crossesFromClearance = false;
    }
    if (reachedTargets(router).empty()) {
      if (searches == 0) found.result = result;
      break;
    }
    const size_t barred = router.store->barred.size();
    found = traceBestPath(router, reachedTargets(router));
    if (router.store->barred.size() == barred) break;
  }
  router.store->barred.clear();
  deleteSearchMarkers(router);
  return found;
}

}  // namespace kavit
