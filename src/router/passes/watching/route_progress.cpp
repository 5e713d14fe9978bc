/*
 * Turns the route of each finished connection into counts of vias, segments and length, adds them
 * to the totals of the pass and then tells the followers, so that they already see the new totals.
 * In a batch run a log line may follow. The statistics for reports are derived from the same pass
 * state without changing it.
 */
#include "router/passes/watching/route_progress.h"

#include <algorithm>

#include "design/items/item_geometry.h"
#include "router/router.h"
#include "router/search/node_store.h"
#include "runtime/program/log.h"
#include "runtime/program/program_options.h"
#include "runtime/system/processor_time.h"

namespace kavit {

namespace {

// A length of 2540000 design units is thus reported as 10000, which is one inch.
constexpr double REPORT_LENGTH = 254;  // design units in 0.0001 inch

struct route_totals_t {
  int vias = 0, segments = 0;
  double length = 0;
};
route_totals_t totalsOf(const std::vector<item_t*>& items) {
  route_totals_t totals;
  for (const item_t* item : items) {
    totals.vias += item->kind == item_kind_t::via;
    if (!isTrack(item->kind)) continue;
    ++totals.segments;
    totals.length += itemLength(*item);
  }
  return totals;
}

void logConnection(router_t& router, const route_totals_t& route, route_result_t result) {
  route_pass_state_t& pass = router.pass;
  const int64_t now = cpuCentiseconds();
  // Indexed by the numeric value of the result, so the order here has to follow that of
  // route_result_t.
  const char* const letters[] = {"", " E", " F", " X"};
  // The time is what has passed since the previous log line, in seconds.
  logPrintf("No:%-5d L:%-10d S:%-5d V:%-5d A:%-5d time:%-10.1f%s\n", pass.routed + pass.errors + pass.failed,
            static_cast<int>(route.length), route.segments, route.vias, storedNodes(router.search),
            static_cast<double>(now - pass.lastRow) * 0.01, letters[static_cast<int>(result)]);
  pass.lastRow = now;
}

}  // namespace

pass_statistics_t passStatistics(const router_t& router) {
  const route_pass_state_t& pass = router.pass;
  // What the run did not have to route counts as completed. With 100 connections, 30 of them to
  // route, 20 routed and 2 led to loose tracks, 92 are complete; the result is capped at the
  // total.
  const int completed = pass.totalConnections + pass.routed + pass.toLooseTracks - pass.connectionsToRoute;
  return {pass.totalConnections,
          std::min(completed, pass.totalConnections),
          pass.errors + pass.lastingErrors,
          pass.failed,
          pass.vias,
          pass.segments,
          pass.length / REPORT_LENGTH};
}

void reportConnection(router_t& router, const std::vector<item_t*>& items, route_result_t result) {
  const route_totals_t route = totalsOf(items);
  route_pass_state_t& pass = router.pass;
  if (pass.round == 1) {  // later rounds replace routes
    pass.vias += route.vias;
    pass.segments += route.segments;
    pass.length += route.length;
  }
  // Followers hear nothing while muted, but the totals above grow all the same.
  router.followers.tell(&route_progress_t::connectionDone, router, items, result);
  if (programOptions().batch && router.search.traceLetter != 'N') logConnection(router, route, result);
}

}  // namespace kavit
