// Signals that take longer than the delay rules of their net allow: conflicts, or a partner to follow, have
// led them round. Used when a run has no more passes.
#pragma once

#include <vector>

namespace kavit {

struct net_t;
struct router_t;

// Gives such nets shorter ways, where there are any that cross nobody.
void bringSignalsInTime(router_t& router, const std::vector<net_t*>& nets, int effortMode);

}  // namespace kavit
