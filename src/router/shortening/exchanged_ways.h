// Lets nets exchange their ways: one takes a short way across the tracks of others, and these find new ones
// that are not as much longer. The last step of shortening.
#pragma once

#include <unordered_set>
#include <vector>

#include "router/shortening/short_way.h"

namespace kavit {

struct router_t;

// Tries it for every run of the net. Returns the copper of all nets that is gone from the board.
std::vector<copper_place_t> exchangeWays(router_t& router, net_t& net,
                                         const std::unordered_set<const net_t*>& movable);

}  // namespace kavit
