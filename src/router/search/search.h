// What the search for one connection works on: the board and its costs, the net at hand, the nodes explored,
// the targets. The router makes it and hands it on by reference.
#pragma once

#include <array>
#include <memory>

#include "design/design.h"
#include "push/push_engine.h"
#include "router/costs/cost_settings.h"
#include "router/costs/pass_costs.h"
#include "router/search/current_net.h"
#include "router/search/delay_window.h"
#include "router/search/expansion_scratch.h"
#include "router/search/run_state.h"
#include "router/search/search_news.h"

namespace kavit {

class node_store_t;
struct search_targets_t;

struct search_t {
  design_t& design;
  push_engine_t& push;
  const cost_settings_t& settings;
  pass_costs_t& costs;
  run_state_t& run;
  search_news_t& news;

  current_net_t current;
  delay_window_t delay;  // of the connection being routed
  int nodeBudget = 16000;
  bool lazyVias = true;                  // -lazy, -oldv
  char traceLetter = 'N';                // -d
  bool relaxedObstacles = false;         // only fixed items block: for via tests, and as a last resort
  bool viasFitClosely = false;           // between round copper, which takes longer to find out
  bool waysMayBeSlow = false;            // whatever the delay rules allow at most
  item_part_t* specialTarget = nullptr;  // the only target, for routing by hand

  std::unique_ptr<node_store_t> store;  // nodes and markers
  std::unique_ptr<search_targets_t> targets;
  std::unique_ptr<node_store_t> otherStore;  // of the search from the other end, while that one waits
  std::unique_ptr<search_targets_t> otherTargets;
  expansion_scratch_t expansion;
  std::array<int, 256> layerRank{};           // 1: the search prefers it to all others
  std::array<int64_t, 256> layerOccupancy{};  // area of copper; kept up to date while the router lives
  std::array<coord_t, 256> jogAllowance{};    // see layerJogAllowance

  int64_t work = 0;  // nodes that all searches have expanded: a measure of time that is the same in every run

  // Takes the switches of the command line.
  search_t(design_t& design, push_engine_t& push, const cost_settings_t& settings, pass_costs_t& costs,
           run_state_t& run, search_news_t& news);
  search_t(const search_t&) = delete;
  search_t& operator=(const search_t&) = delete;
  ~search_t();
};

// How far ways may lead.
box_t boardBox(const search_t& search);

// The order of the layers for ties: those that the current net has tracks on first, then those with less
// copper.
void rankLayers(search_t& search);

}  // namespace kavit
