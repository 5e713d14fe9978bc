// Routes a bus: from each selected pad or via a route runs beside that of its neighbour, outwards from one
// selected track on both of its sides.
#pragma once

#include <vector>

#include "tools/left_over.h"

namespace kavit {

struct net_t;
struct router_t;

// Returns nets without a route, and those whose route ends beside the guide's end, away from its own pads.
left_over_t routeBusOfNets(router_t& router, const std::vector<net_t*>& nets);

}  // namespace kavit
