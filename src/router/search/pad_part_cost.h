// What it costs that a pad or via gets copper on an inner layer because a route ends there.
#pragma once

#include "router/search/crossing_prices.h"

namespace kavit {

// The routing of other nets that the new copper would come too close to. Nothing where there is copper
// already.
crossing_t padLayerPartCost(search_t& search, item_t& item, int layer);

}  // namespace kavit
