// The order in which a pass routes its nets: what failed or was in conflict comes first, then what is hard to
// route.
#pragma once

#include <vector>

#include "design/records/net.h"

namespace kavit {

struct router_t;

// Afterwards the nets count as not handled, and gather a new priority while they are routed.
void orderNetsForPass(router_t& router, std::vector<net_t*>& nets);

}  // namespace kavit
