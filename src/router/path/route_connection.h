// One connection of the current net from its targets to tracks and vias on the board.
#pragma once

#include <vector>

#include "router/search/best_first_search.h"

namespace kavit {

route_result_t routeConnection(search_t& search, group_t& source, int effortMode,
                               std::vector<item_t*>& newItems);

// Older copper that misses what it lies on by a hair is joined to it: one piece of the source group to one of
// a pending group. False when nothing touches.
bool joinWhatTouches(search_t& search, group_t& source, std::vector<item_t*>& newItems);

}  // namespace kavit
