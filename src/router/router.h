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
#include "router/search/current_net.h"

namespace kavit {

class node_store_t;
class route_progress_t;
struct search_targets_t;

struct router_t {
  design_t& design;
  push_engine_t& push;

  cost_settings_t settings;
  pass_costs_t costs;
  current_net_t current;
  int nodeBudget = 16000;
  bool lazyVias = true;                  // -lazy, -oldv
  char traceLetter = 'N';                // -d
  bool relaxedObstacles = false;         // only fixed items block; on during via tests
  item_part_t* specialTarget = nullptr;  // the only target, for routing by hand

  std::unique_ptr<node_store_t> store;  // nodes and markers
  std::unique_ptr<search_targets_t> targets;
  std::array<int, 256> layerRank{};
  std::array<int64_t, 256> layerOccupancy{};

  pass_state_t pass;
  route_progress_t* progress = nullptr;
  int random = 0;  // draws ties by a fixed sequence

  router_t(design_t& design, push_engine_t& push);
  router_t(const router_t&) = delete;
  router_t& operator=(const router_t&) = delete;
  ~router_t();
};

// After a design was loaded or its layers changed.
void setUpRouterTables(router_t& router);
void rankLayers(router_t& router);

}  // namespace kavit
