// The lightest connected group of a net is routed first; these weigh groups by what they consist of.
#pragma once

#include "design/items/item.h"
#include "design/records/net.h"

namespace kavit {

struct search_t;

// Sets group_t::weight of all groups of the net.
void computeGroupWeights(search_t& search, net_t& net);
// Layers to route on and sides to leave by make an item heavier, a plane weighs by its share of the board.
int32_t itemRouteWeight(const search_t& search, const item_t& item);

}  // namespace kavit
