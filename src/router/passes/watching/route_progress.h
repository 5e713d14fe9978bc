// What a run tells about itself: the totals of its passes, and its news for whoever follows it.
#pragma once

#include <vector>

#include "router/passes/autoroute.h"

namespace kavit {

// Counts of connections, vias and tracks as reports and status files show them.
struct pass_statistics_t {
  int total = 0;
  int completed = 0;  // routed when the run began, or without errors in this pass
  int errors = 0, failed = 0;
  int vias = 0, tracks = 0;
  double length = 0;  // in units of 0.0001 inch
};
pass_statistics_t passStatistics(const router_t& router);

// After each connection: adds its route to the totals of the pass and passes the news on.
void reportConnection(router_t& router, const std::vector<item_t*>& items, route_result_t result);

}  // namespace kavit
