// The largest free rectangle that a node of the search grows into.
#pragma once

#include "router/search/regions/free_extent.h"
#include "router/search/search.h"
#include "router/search/search_node.h"

namespace kavit {

// What a route through the node may cover.
box_t regionBounds(search_t& search, const search_node_t& node);

// How a record of the board stands in the way of what starts at a node.
obstruction_t obstructionFor(const search_t& search, const search_node_t& node, const item_part_t& part);

// Whether a track can leave the pin that a region starts at straight through a stretch. Pins seldom lie on
// the grid, and between their neighbours no grid line may lead out.
bool leadsStraightOut(const search_t& search, const item_part_t& region, const box_t& stretch, int sides);

// Whether a marker stands for explored space, and not for where the node came from or for the end of a track
// at an angle, which takes no space from others.
inline bool isRegionInTheWay(const search_node_t& node, const item_part_t& marker) {
  return &marker != node.origin && &marker != node.marker &&
         !static_cast<const search_marker_t&>(*marker.item).isTurn;
}

// Calls visit(item_part_t&) for every record on the board that touches the box: those of the spatial tree,
// and the junction that a route by hand is to end at, which is in no tree.
template <class Visitor>
bool visitCopper(const search_t& search, const box_t& box, layer_span_t layers, Visitor&& visit) {
  item_part_t* end = search.specialTarget;
  if (end && end->kind == item_kind_t::junction && boxesOverlap(end->box, box) && end->layers.meets(layers) &&
      visit(*end))
    return true;
  return search.design.tree.visit(box, layers, visit);
}

}  // namespace kavit
