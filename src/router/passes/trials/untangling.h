// Nets that stand in each other's way are routed again together. A part of smoothing.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct router_t;

// Takes each way that is not short out of its net and looks for a cheaper one, even where other nets then
// have to give way. They keep their new routing when all of it together costs less than before and nothing is
// in conflict. `time` counts from 1 how often the board is untangled: each time tries other things.
void untangleNets(router_t& router, const std::vector<net_t*>& nets, int time);

}  // namespace kavit
