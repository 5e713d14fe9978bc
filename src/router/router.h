// The autorouter's state: costs, the net at hand, the running search, the score of the run. Made by the
// program for a design and handed on by reference.
#pragma once

#include <memory>
#include <vector>

#include "design/design.h"
#include "push/push_engine.h"
#include "router/costs/cost_settings.h"
#include "router/costs/pass_costs.h"
#include "router/passes/pass_state.h"
#include "router/passes/watching/route_followers.h"
#include "router/search/current_net.h"
#include "router/search/delay_window.h"
#include "router/search/expansion_scratch.h"

namespace kavit {

class node_store_t;
struct search_targets_t;

struct router_t {
  design_t& design;
  push_engine_t& push;

  cost_settings_t settings;
  pass_costs_t costs;
  current_net_t current;
  delay_window_t delay;  // of the connection being routed
  int nodeBudget = 16000;
  bool lazyVias = true;                  // -lazy, -oldv
  char traceLetter = 'N';                // -d
  bool relaxedObstacles = false;         // only fixed items block: for via tests, and as a last resort
  item_part_t* specialTarget = nullptr;  // the only target, for routing by hand

  std::unique_ptr<node_store_t> store;  // nodes and markers
  std::unique_ptr<search_targets_t> targets;
  std::unique_ptr<node_store_t> otherStore;  // of the search from the other end, while that one waits
  std::unique_ptr<search_targets_t> otherTargets;
  expansion_scratch_t expansion;
  std::array<int, 256> layerRank{};           // 1: the search prefers it to all others
  std::array<int64_t, 256> layerOccupancy{};  // area of copper; kept up to date while the router lives
  std::array<coord_t, 256> jogAllowance{};    // see layerJogAllowance

  pass_state_t pass;
  route_followers_t followers;
  bool hasTables = false;  // setUpRouterTables has run for this design
  int64_t work = 0;  // nodes that all searches have expanded: a measure of time that is the same in every run
  int random = 0;    // draws ties by a fixed sequence

  // Takes the switches of the command line. Lets go of the current net when the design closes.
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
// The order of the layers for ties: those that the current net has tracks on first, then those with less
// copper.
void rankLayers(router_t& router);

}  // namespace kavit
