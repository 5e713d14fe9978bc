// Routes nets in passes: orders them, routes one connection after another, rips up and tries again, smooths.
#pragma once

#include <functional>
#include <vector>

#include "design/items/item.h"
#include "design/records/net.h"
#include "router/passes/pass_state.h"
#include "router/passes/watching/route_followers.h"
#include "router/search/best_first_search.h"

namespace kavit {

struct router_t;

// Unless errors may be left, a run ends by opening what is still in conflict. Who can begin anew from other
// ways has it end, too, where few conflicts are left and its passes settle none of them.
void autoRouteSelected(router_t& router, bool leavesErrors = true, bool beginsAnew = false);
void runRoutePasses(router_t& router, std::vector<net_t*> nets, bool leavesErrors = true,
                    bool beginsAnew = false);
// Without pushing or crossing anything. Within a run the nets have to be among its own.
void routeAmongOthers(router_t& router, const std::vector<net_t*>& open);

// Parts of a pass that can be looked at alone: how many nodes a search may store, given what the previous
// pass allowed, and in percent how complete that has left the board. The price of conflicts rises with it.
int passNodeBudget(const router_t& router, int effortMode, int previous);
int passCompletion(const route_pass_state_t& pass);

}  // namespace kavit
