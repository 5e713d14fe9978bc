/*
 * Hands out markers from a deque that grows only when all are in use, so that clear costs no
 * memory and addresses in the tree stay valid.
 */
#include "router/search/search_markers.h"

namespace kavit {

search_marker_t& search_markers_t::add(const box_t& box, int layer, group_t* group) {
  if (used_ == markers_.size()) markers_.emplace_back();
  search_marker_t& marker = markers_[used_++];
  // A reused marker still carries its previous region, so these are set before the tree sees it.
  marker.box = box;
  marker.layers = spanOf(layer, layer);
  marker.selfContained = true;
  marker.sides = ALL_SIDES;
  marker.group = group;
  marker.touchesOtherNets = marker.isTurn = false;
  marker.nodes.clear();
  tree_.insert(&marker);
  return marker;
}

void search_markers_t::clear() {
  tree_.clear();
  used_ = 0;
}

}  // namespace kavit
