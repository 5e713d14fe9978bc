/*
 * Routes the pairs first and then gives each net a turn in the order of the list; an interrupt
 * ends the sweep before the next net, which then is not marked as handled.
 */
#include "router/passes/sweep.h"

#include "router/passes/net_routing.h"
#include "router/passes/pair_routing.h"
#include "router/router.h"
#include "runtime/program/user_interface.h"

namespace kavit {

bool settlesConflicts(const tool_options_t& options) {
  return options.errors && options.reroute && !options.smoothing;
}

void sweepNets(router_t& router, const std::vector<net_t*>& nets, int effortMode) {
  routePairs(router, nets, effortMode);
  for (net_t* net : nets) {
    if (checkInterrupt()) return;
    giveNetTurn(router, *net, effortMode);
    net->handled = true;
  }
}

}  // namespace kavit
