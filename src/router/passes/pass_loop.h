// Parts of the pass loop that can be looked at alone. Whoever wants nets routed uses autoroute.h.
#pragma once

#include "router/router.h"

namespace kavit {

// How many nodes a search of the pass may store, given what the previous pass allowed.
int passNodeBudget(const router_t& router, int effortMode, int previous);
// In percent, from the results of the previous pass: the price of conflicts rises with it.
int passCompletion(const route_pass_state_t& pass);

}  // namespace kavit
