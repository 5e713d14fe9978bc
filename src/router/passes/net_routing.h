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

// Checks everything of the net that may move. Returns whether all of it is clear.
bool checkNetClearance(router_t& router, net_t& net);
// The same for one item of the net whose conflicts were last begun.
bool checkItemClearance(router_t& router, item_t& item);
// Brings the net's count of delay violations up to date, with errors in its pin order and stubs.
void checkNetDelays(design_t& design, net_t& net);
// Where open connections lead off says nothing about the routing, unless that passes pins by.
bool isOrderJudged(const design_t& design, const net_t& net);
// All of it and what may not move, with marks on what breaks the pin order: for a board that is handed over.
void markNetErrors(router_t& router, net_t& net);

}  // namespace kavit
