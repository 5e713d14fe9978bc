// Where a search wants to go, and the least that it costs to get there.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "router/search/search_node.h"

namespace kavit {

struct search_t;

// From the pending groups of the current net; false when there are none. More targets than the limit are as
// good as none: the search then goes by its costs alone.
bool collectTargets(search_t& search);
void clearTargets(search_t& search);
void estimateToTarget(search_t& search, search_node_t& node);  // sets estimate and target

// A record that a route may end at.
struct search_target_t {
  box_t box;     // where a route joins it
  box_t copper;  // all of it
  item_part_t* part = nullptr;
  int32_t extraCost = 0;
  uint32_t reach = 0;  // into search_targets_t::reaches
};

struct search_targets_t {
  // What targets on the same layers have in common.
  struct reach_t {
    layer_span_t layers;
    int directions = 0;                  // of these layers
    std::array<double, 256> viaShare{};  // by layer: of a via from there to the nearest of these layers
  };
  // A run of the targets and the box around them. A large one is parted in two as soon as somebody looks into
  // it: most searches see little of a net with many targets.
  struct cluster_t {
    box_t box;
    uint32_t first = 0, count = 0;
    uint32_t parts = 0;  // the first of its two parts, which follow each other; 0: not parted
  };

  std::vector<search_target_t> all;
  std::vector<item_part_t*> turnedPads;  // with exits at an angle
  std::vector<cluster_t> clusters;       // the first one holds all
  uint32_t mostInCluster = 0;
  std::vector<reach_t> reaches;
  std::array<double, 256> lowestViaShare{};  // by layer, to any target that is not on it
};

}  // namespace kavit
