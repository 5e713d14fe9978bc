// The autorouter's state: costs, the score of the run, who follows it, and the search that all of it serves.
// Made by the program for a design and handed on by reference.
#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "design/design.h"
#include "push/push_engine.h"
#include "router/costs/cost_settings.h"
#include "router/costs/pass_costs.h"
#include "router/passes/pass_state.h"
#include "router/passes/watching/route_followers.h"
#include "router/search/search.h"

namespace kavit {

struct router_t {
  design_t& design;
  push_engine_t& push;

  cost_settings_t settings;
  pass_costs_t costs;
  route_pass_state_t pass;
  route_followers_t followers;
  search_t search;

  // That join copper by themselves since before the job: its ways may end on them, but do not take them
  // along.
  std::vector<std::pair<const net_t*, point_t>> lastingVias;

  bool hasTables = false;  // setUpRouterTables has run for this design
  int random = 0;          // draws ties by a fixed sequence

  // Lets go of the current net when the design closes.
  router_t(design_t& design, push_engine_t& push);
  router_t(const router_t&) = delete;
  router_t& operator=(const router_t&) = delete;
  ~router_t();

 private:
  std::unique_ptr<design_events_t> watch_;
};

// After a design was loaded. Costs go back to what they are before the first pass. From then on the router
// follows changes of layers, grids and options by itself.
void setUpRouterTables(router_t& router);
// The part that depends on what the user sets.
void followSettings(router_t& router);

}  // namespace kavit
