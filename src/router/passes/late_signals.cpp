/*
 * Gives new turns to completely routed nets that break their delay rules but have no order or
 * clearance errors, round after round while their number falls. The errors option is off and
 * followers are muted meanwhile, and the pass state is put back at the end.
 */
#include "router/passes/late_signals.h"

#include <algorithm>
#include <cstdint>

#include "checks/pin_order.h"
#include "design/design.h"
#include "router/passes/net_errors.h"
#include "router/passes/net_routing.h"
#include "router/router.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"

namespace kavit {

void bringSignalsInTime(router_t& router, const std::vector<net_t*>& nets, int effortMode) {
  const scoped_value_t noConflicts(router.design.options.errors, false);
  const scoped_value_t silent(router.followers.muted, true);
  const route_pass_state_t pass = router.pass;
  router.pass.round = 1;  // later ones only settle conflicts
  const auto isLate = [&](net_t* net) {
    checkNetDelays(router.design, *net);
    return net->delayViolations > 0 && net->connections.empty() &&
           countOrderErrors(router.design, *net) == 0 && checkNetClearance(router, *net);
  };
  // A shorter way may leave room for another.
  size_t before = SIZE_MAX;
  while (!checkInterrupt()) {
    std::vector<net_t*> late;
    std::ranges::copy_if(nets, std::back_inserter(late), isLate);
    // The number has to fall each time, so the loop ends: with 5 late nets, then 3, then 3 again,
    // two rounds are routed and the third look stops.
    if (late.size() >= before) break;
    before = late.size();
    for (net_t* net : late) {
      giveNetTurn(router, *net, effortMode);
      router.followers.tellAlways(&route_progress_t::workGoesOn, router);
    }
  }
  router.pass = pass;
}

}  // namespace kavit
