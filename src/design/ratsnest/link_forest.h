// How one gets from node to node of an ordered net: along copper and along the links made so far. Never in
// circles.
#pragma once

#include <span>
#include <vector>

#include "design/ratsnest/nodes.h"
#include "design/ratsnest/spanning.h"

namespace kavit {

class link_forest_t {
 public:
  // The copper. Where it runs in a circle the longest way between two nodes is left out.
  explicit link_forest_t(const ratsnest_t& ratsnest);

  // Where copper leads from the node.
  std::span<const int> routes(int node) const {
    return {neighbours_[static_cast<size_t>(node)].data(), routeCounts_[static_cast<size_t>(node)]};
  }
  bool link(int a, int b);                       // false when they were joined before
  std::vector<int> way(int from, int to) const;  // with both ends; empty when there is none
  joined_nodes_t& joined() { return joined_; }

 private:
  std::vector<std::vector<int>> neighbours_;  // by copper first
  std::vector<size_t> routeCounts_;
  joined_nodes_t joined_;
};

}  // namespace kavit
