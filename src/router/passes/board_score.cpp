#include "router/passes/board_score.h"

#include <algorithm>
#include <unordered_set>

#include "checks/clearance_check.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/records/statistics.h"
#include "router/passes/connection_counts.h"
#include "router/passes/rip_up.h"
#include "router/passes/withheld_connections.h"
#include "router/router.h"

namespace kavit {

namespace {

// Of two ways that cross, one counts. What lies beyond the routing area or on other layers is not this run's.
int countWaysInConflict(design_t& design, const net_t& net, std::unordered_set<const item_t*>& counted) {
  int ways = 0;
  for (item_t* item : itemsOf(net)) {
    if (!ripUpCandidate(design, *item)) continue;
    if (counted.contains(item) ||
        !forEachRouteConflict(design, *item, [&](const item_t& other) { return !counted.contains(&other); }))
      continue;
    ++ways;
    for (const item_t* onWay : collectTrackRun(design, *item)) {
      counted.insert(onWay);
      for (const item_t* end : {onWay->start.first(), onWay->end.first()})
        if (end && end->kind == item_kind_t::via) counted.insert(end);
    }
  }
  return std::min(ways, std::max(netConnectionCount(net), 1));
}

int countWantedConnections(router_t& router, net_t& net) {
  if (router.pass.withheld) router.pass.withheld->apply(router.design, net);
  return static_cast<int>(std::ranges::count_if(net.connections, [](const item_t* connection) {
    return !isFixedOrHeld(*connection) || attemptOf(*connection) == attempt_t::givenUp;
  }));
}

}  // namespace

board_score_t takeScore(router_t& router, const std::vector<net_t*>& nets) {
  board_score_t score;
  int leftAlone = 0, toLooseTracks = 0;
  std::unordered_set<const item_t*> counted;
  const std::unordered_set<const net_t*> inRun(nets.begin(), nets.end());
  // In the order of the design: which of two ways counts must not change with that of a round.
  for (const auto& net : router.design.nets) {
    if (!inRun.contains(net.get())) continue;
    const bool isFixed = net->fixState == net_fix_t::fixed;
    const int wanted = countWantedConnections(router, *net);
    (isFixed ? leftAlone : score.failed) += wanted;
    if (wanted > 0) toLooseTracks += std::max(wanted - missingConnectionCount(*net), 0);
    if (router.design.options.errors && !isFixed)
      score.errors += countWaysInConflict(router.design, *net, counted);
  }
  route_pass_state_t& pass = router.pass;
  pass.errors = score.errors;
  pass.failed = score.failed;
  pass.toLooseTracks = toLooseTracks;
  pass.routed = pass.connectionsToRoute - score.missing() - leftAlone;
  return score;
}

}  // namespace kavit
