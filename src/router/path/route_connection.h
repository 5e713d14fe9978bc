// One connection of the current net from its targets to tracks and vias on the board.
#pragma once

#include <functional>
#include <vector>

#include "router/search/best_first_search.h"

namespace kavit {

route_result_t routeConnection(search_t& search, group_t& source, int effortMode,
                               std::vector<item_t*>& newItems);

// Pieces of the current net that hold together by touch alone, as where older copper misses what it lies on
// by a hair, are joined for good: nothing may take them apart. Hands over the copper of each joint.
void joinWhatTouches(search_t& search, const std::function<void(const std::vector<item_t*>&)>& joined);

}  // namespace kavit
