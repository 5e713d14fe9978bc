// Asks the router for a way from one item of its current net to a point on the current layer, for routing by
// hand.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct router_t;

// Tracks and vias in order from the item, a pad, via or junction, in its group but not on the board. The
// first one is a track. Empty when there is no way. It may cross what the options allow to push or to be in
// error with.
std::vector<item_t*> findWayToPoint(router_t& router, item_t& from, point_t to);

}  // namespace kavit
