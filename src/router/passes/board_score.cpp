/*
 * Rates the board by its ways in conflict and its open connections, and writes the result into the
 * pass state as well. Nets are visited in the design's order and share one set of counted items,
 * so that a crossing charged to one net is not charged to the other again. Before the open
 * connections of a net are counted, the withheld ones are applied to the design.
 */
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

// Of two ways that cross, one counts. Only what the filter takes can be what has to go.
template <class Filter>
int countWaysInConflict(design_t& design, const net_t& net, std::unordered_set<const item_t*>& counted,
                        Filter mayGo) {
  int ways = 0;
  for (item_t* item : itemsOf(net)) {
    if (!mayGo(*item)) continue;
    const auto counts = [&](const item_t& other) {
      return isErrorOfBoard(other) && !counted.contains(&other);
    };
    // Where a track of net A crosses one of net B, A comes first and is counted. In B's turn the
    // only conflict is with a counted item, so the pair gives 1 and not 2.
    if (counted.contains(item) || !forEachRouteConflict(design, *item, counts)) continue;
    ++ways;
    // The whole run goes in with the vias at its ends, or every segment of it could add an error.
    for (const item_t* onWay : collectTrackRun(design, *item)) {
      counted.insert(onWay);
      for (const item_t* end : {onWay->start.first(), onWay->end.first()})
        if (end && end->kind == item_kind_t::via) counted.insert(end);
    }
  }
  // Five runs in conflict in a net of 3 connections give 3. A net that has no connections can
  // still give 1.
  return std::min(ways, std::max(netConnectionCount(net), 1));
}

// Which of two ways counts must not change with the order of a round.
std::vector<net_t*> inDesignOrder(const design_t& design, const std::vector<net_t*>& nets) {
  const std::unordered_set<const net_t*> inRun(nets.begin(), nets.end());
  std::vector<net_t*> ordered;
  for (const auto& net : design.nets)
    if (inRun.contains(net.get())) ordered.push_back(net.get());
  return ordered;
}

}  // namespace

int countWantedConnections(router_t& router, net_t& net) {
  if (router.pass.withheld) router.pass.withheld->apply(router.design, net);
  return static_cast<int>(std::ranges::count_if(net.connections, [](const item_t* connection) {
    return !isFixedOrHeld(*connection) || attemptOf(*connection) == attempt_t::givenUp;
  }));
}

board_score_t takeScore(router_t& router, const std::vector<net_t*>& nets) {
  board_score_t score;
  int leftAlone = 0, toLooseTracks = 0;
  std::unordered_set<const item_t*> counted;
  // What lies beyond the routing area or on other layers is not this run's.
  const auto mayGo = [&](item_t& item) { return ripUpCandidate(router.design, item); };
  for (net_t* net : inDesignOrder(router.design, nets)) {
    const bool isFixed = net->fixState == net_fix_t::fixed;
    const int wanted = countWantedConnections(router, *net);
    (isFixed ? leftAlone : score.failed) += wanted;
    // With 5 wanted and 3 missing, 2 lead to loose tracks.
    if (wanted > 0) toLooseTracks += std::max(wanted - missingConnectionCount(*net), 0);
    if (router.design.options.errors && !isFixed)
      score.errors += countWaysInConflict(router.design, *net, counted, mayGo);
  }
  route_pass_state_t& pass = router.pass;
  pass.errors = score.errors;
  pass.failed = score.failed;
  pass.toLooseTracks = toLooseTracks;
  // Of 100 to route, with 2 errors, 5 failed and 3 in fixed nets, 90 are routed.
  pass.routed = pass.connectionsToRoute - score.missing() - leftAlone;
  return score;
}

int countErrors(design_t& design, const std::vector<net_t*>& nets) {
  int errors = 0;
  std::unordered_set<const item_t*> counted;
  const auto isOfWay = [](const item_t& item) {
    return isRouting(item.kind) || (item.kind == item_kind_t::bond_pad && !asPad(item).component);
  };
  for (const net_t* net : inDesignOrder(design, nets))
    errors += countWaysInConflict(design, *net, counted, isOfWay);
  return errors;
}

}  // namespace kavit
