#include "router/passes/sweep.h"

#include "router/passes/net_routing.h"
#include "router/passes/pair_routing.h"
#include "router/router.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

bool waitsForPartner(const router_t& router, const net_t& net) {
  return settlesConflicts(router.design.options) && router.pass.pairs.contains(&net) &&
         net.connections.empty();
}

}  // namespace

bool settlesConflicts(const tool_options_t& options) {
  return options.errors && options.reroute && !options.smoothing;
}

void sweepNets(router_t& router, const std::vector<net_t*>& nets, int effortMode) {
  routePairs(router, nets, effortMode);
  for (net_t* net : nets) {
    if (checkInterrupt()) return;
    if (!waitsForPartner(router, *net)) giveNetTurn(router, *net, effortMode);
    net->handled = true;
  }
}

void sweepPairsAlone(router_t& router, const std::vector<net_t*>& nets) {
  for (net_t* net : nets)
    if (waitsForPartner(router, *net) && !checkInterrupt()) giveNetTurn(router, *net, HIGHEST_EFFORT_MODE);
}

}  // namespace kavit
