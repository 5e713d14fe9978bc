// Closes selected connections without a search: the tracks at their ends are drawn out until they cross, or a
// straight track takes their place.
#pragma once

#include <vector>

#include "tools/left_over.h"

namespace kavit {

struct net_t;
struct router_t;

// What would not be clear is left open, unless errors are allowed.
left_over_t joinTracksOfNets(router_t& router, const std::vector<net_t*>& nets);

}  // namespace kavit
