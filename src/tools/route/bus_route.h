// Routes a bus: from each selected pad or via a route runs beside that of its neighbour, outwards from one
// selected track on both of its sides.
#pragma once

#include <vector>

namespace kavit {

struct net_t;
struct router_t;

void routeBusOfNets(router_t& router, const std::vector<net_t*>& nets);

}  // namespace kavit
