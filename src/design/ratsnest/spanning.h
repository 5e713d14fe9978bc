// The shortest set of links that joins what is still apart.
#pragma once

#include <vector>

#include "design/ratsnest/nodes.h"

namespace kavit {

// Which nodes are joined, by whatever joins them.
class joined_nodes_t {
 public:
  explicit joined_nodes_t(int count) : parent_(static_cast<size_t>(count), -1) {}
  explicit joined_nodes_t(const ratsnest_t& ratsnest);  // by copper

  // A node that stands for all that are joined to this one, until something more is joined.
  int representative(int node) const;
  bool areJoined(int a, int b) const { return representative(a) == representative(b); }
  bool join(int a, int b);  // false when they were joined before
  int sizeAt(int node) const { return -at(representative(node)); }

 private:
  int& at(int node) { return parent_[static_cast<size_t>(node)]; }
  const int& at(int node) const { return parent_[static_cast<size_t>(node)]; }

  std::vector<int> parent_;  // of a representative: how many it stands for, negative
};

// Joins these nodes to `start`, one after another, by the link that minconCompare prefers. Nothing happens
// when none of them is joined to it yet. Returns the links and joins what they join.
std::vector<ratsnest_link_t> spanNodes(const ratsnest_t& ratsnest, const std::vector<int>& nodes, int start,
                                       joined_nodes_t& joined);

}  // namespace kavit
