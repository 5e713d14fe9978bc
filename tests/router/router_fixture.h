// A small board with a router for it.
#pragma once

#include "design/board_fixture.h"
#include "push/push_engine.h"
#include "router/router.h"
#include "router/search/current_net.h"

namespace kavit {

struct router_fixture_t : board_fixture_t {
  push_engine_t push{design};
  router_t router{design, push};

  using board_fixture_t::board_fixture_t;

  // Costs of the first pass, and the net that is being routed.
  void start(net_t& net) {
    setUpRouterTables(router);
    setPassCosts(router.costs, router.settings, router.design, 0, 1);
    makeCurrentRouteNet(router.search, net);
  }
  // The way from one item of the current net to all others of its groups is to be found.
  void routeFrom(item_t& source) {
    for (group_t* group = source.net()->groups; group; group = group->next)
      group->state = group == source.group ? group_state_t::source : group_state_t::pending;
  }
};

}  // namespace kavit
