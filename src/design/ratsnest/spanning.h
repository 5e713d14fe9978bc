// The shortest set of links that joins what is still apart.
#pragma once

#include <vector>

#include "design/ratsnest/nodes.h"

namespace kavit {

// Which nodes are joined, by whatever joins them. What is joined is an island.
class joined_nodes_t {
 public:
  explicit joined_nodes_t(int count) : parent_(static_cast<size_t>(count), -1) {}
  explicit joined_nodes_t(const ratsnest_t& ratsnest);  // by copper

  // The node that names the island, until something more is joined.
  int island(int node) const;
  int islandSize(int node) const { return -at(island(node)); }
  bool areJoined(int a, int b) const { return island(a) == island(b); }
  bool join(int a, int b);  // false when they were joined before

 private:
  int& at(int node) { return parent_[static_cast<size_t>(node)]; }
  const int& at(int node) const { return parent_[static_cast<size_t>(node)]; }

  std::vector<int> parent_;  // where a node names its island: the island's size, negative
};

// Joins these nodes into one island by the links that minconCompare prefers, and returns the links.
std::vector<ratsnest_link_t> spanNodes(const ratsnest_t& ratsnest, const std::vector<int>& nodes,
                                       joined_nodes_t& joined);

}  // namespace kavit
