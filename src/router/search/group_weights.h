// The lightest connected group of a net is routed first; these weigh groups by what they consist of.
#pragma once

#include "design/items/item.h"
#include "design/records/net.h"

namespace kavit {

struct router_t;

// Sets group_t::weight of all groups of the net.
void computeGroupWeights(router_t& router, net_t& net);
// Layers to route on and sides to leave by make an item heavier, a plane weighs by its share of the board.
int32_t itemRouteWeight(const router_t& router, const item_t& item);

}  // namespace kavit
