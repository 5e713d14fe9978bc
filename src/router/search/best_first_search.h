// Finds a way for one connection of the current net: from the source group to the nearest of the pending
// ones.
#pragma once

#include "design/items/item.h"
#include "design/records/group.h"
#include "router/path/path_record.h"

namespace kavit {

struct router_t;

enum class route_result_t { routed = 0, withConflicts = 1, retry = 2, givenUp = 3, exhausted = 4 };

struct found_route_t {
  route_result_t result = route_result_t::givenUp;
  path_t path;
  item_part_t* source = nullptr;
  item_part_t* target = nullptr;
};

found_route_t searchRoute(router_t& router, group_t& source, int effortMode);

// The search without the way back: explores until nothing open can beat the best target. The targets must be
// collected already; those reached are in reachedTargets. The result tells how a search ended without any:
// givenUp when there was nothing to start from, exhausted when nothing was left to explore.
route_result_t exploreWays(router_t& router, group_t& source, int effortMode);

}  // namespace kavit
