// River routing: each selected connection is laid straight on one layer and bent around what is in its way,
// without a search. With the option `smoothing` selected tracks are pulled taut; without it they are routed
// anew.
#pragma once

#include <vector>

#include "tools/left_over.h"

namespace kavit {

struct net_t;
struct router_t;

// Returns the connections that stay open in the nets.
left_over_t riverRouteNets(router_t& router, const std::vector<net_t*>& nets);

}  // namespace kavit
