#include "router/path/traceback.h"
#include "router/router.h"
#include "router/search/best_first_search.h"
#include "router/search/node_store.h"
#include "router/search/two_ended_search.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

constexpr int MOST_SEARCHES = 12;  // for one connection

// Where no track fits through what a search took for a way, the next one looks for another.
found_route_t searchUntilTrackFits(router_t& router, group_t& source, int effortMode) {
  router.followers.tell(&route_progress_t::searchStarts, router);
  two_ended_search_t search(router, source, effortMode);
  found_route_t found{search.explore()};
  for (int searches = 1; !reachedTargets(router).empty(); ++searches) {
    const size_t barred = router.store->barred.size();
    found = search.fromSource(traceBestPath(router, reachedTargets(router)));
    if (!found.path.empty() || router.store->barred.size() == barred || searches == MOST_SEARCHES) break;
    search.exploreAgain();
  }
  router.store->barred.clear();
  deleteSearchMarkers(router);
  router.followers.tell(&route_progress_t::searchEnds, router);
  return found;
}

}  // namespace

found_route_t searchRoute(router_t& router, group_t& source, int effortMode) {
  found_route_t found = searchUntilTrackFits(router, source, effortMode);
  if (!found.path.empty() || !router.design.options.errors || router.costs.limitsWays()) return found;
  // Routing can only be crossed from free space, and a pin may have none left; or the search was cut short.
  // With all routing out of sight a way is soon found if there can be one; what that crosses has to move.
  const scoped_value_t relaxed(router.relaxedObstacles, true);
  return searchUntilTrackFits(router, source, effortMode);
}

}  // namespace kavit
