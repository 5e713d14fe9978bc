// Finds a way for one connection of the current net: from the source group to the nearest of the pending
// ones.
#pragma once

#include "router/path/traceback.h"
#include "router/search/two_ended_search.h"

namespace kavit {

// The targets must be collected already.
found_route_t searchRoute(search_t& search, group_t& source, int effortMode);

// From the targets reached back to the source, whichever end got there.
found_route_t traceFromSource(search_t& search, const two_ended_search_t& ends);

}  // namespace kavit
