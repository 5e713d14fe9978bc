// Routes or smooths one net of a pass, connection by connection.
#pragma once

#include "router/passes/pending_groups.h"
#include "router/search/best_first_search.h"

namespace kavit {

struct router_t;

// Whether the net has anything to route in this pass. Marks its errors and notes what it is in conflict with,
// and chooses the weights of the open list for it.
bool shouldRouteNet(router_t& router, net_t& net, int effortMode);
void routeNet(router_t& router, net_t& net, int effortMode, const terminal_pair_t& terminals = {});
// The net's turn in a pass: routes it when it has anything to route. Returns whether it had.
bool giveNetTurn(router_t& router, net_t& net, int effortMode, const terminal_pair_t& terminals = {});

}  // namespace kavit
