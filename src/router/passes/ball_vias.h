// A ball inside a grid is best left through the via site beside it, and the tracks of nets that come
// earlier would run right over that. So it gets its via before anything is routed.
#pragma once

#include <vector>

#include "design/records/net.h"

namespace kavit {

struct router_t;

// They are routing like any other: a via that a net does not use dangles, and goes at the end of its turn.
void placeBallVias(router_t& router, const std::vector<net_t*>& nets);
// Those of balls whose connections have found no way.
void removeIdleBallVias(router_t& router, const std::vector<net_t*>& nets);

}  // namespace kavit
