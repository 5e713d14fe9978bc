// The regions that the running search has explored. They lie in a spatial tree of their own: thousands come
// and go with every search, and the board's tree stays as it is.
#pragma once

#include <deque>

#include "design/items/spatial_tree.h"
#include "router/search/search_node.h"

namespace kavit {

class search_markers_t {
 public:
  // A new marker, in the tree. It stays where it is until clear.
  search_marker_t& add(const box_t& box, int layer, group_t* group);
  // Drops all markers at once; their memory is used again.
  void clear();

  const spatial_tree_t& tree() const { return tree_; }

 private:
  spatial_tree_t tree_;
  std::deque<search_marker_t> markers_;
  size_t used_ = 0;
};

}  // namespace kavit
