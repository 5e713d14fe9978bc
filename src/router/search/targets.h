// Where a search wants to go, and the least that it costs to get there.
#pragma once

#include "router/search/search_node.h"

namespace kavit {

struct router_t;

bool collectTargets(
    router_t& router);  // from the pending groups of the current net; false when there are none
void clearTargets(router_t& router);
void estimateToTarget(router_t& router, search_node_t& node);  // sets estimate and target

}  // namespace kavit
