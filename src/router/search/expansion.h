// The steps of the search: seeds around the source, regions of free space grown from a node, the nodes along
// their border, vias to other layers.
#pragma once

#include <vector>

#include "design/records/group.h"
#include "router/search/search_node.h"

namespace kavit {

struct search_t;

void seedSearch(search_t& search, group_t& source);

void expandSearchNode(search_t& search, search_node_t& node);   // ordinary nodes
void expandSpecialNode(search_t& search, search_node_t& node);  // via nodes and areas

box_t growSearchRegion(search_t& search, const search_node_t& node);
void sweepNodeSides(search_t& search, search_node_t& node);
bool regionMeetsOtherNet(search_t& search, const box_t& region, const search_node_t& node);
void expandVias(search_t& search, search_marker_t& region);
// Adds the layer's via cost to a node that stands for via sites, and offers it. Null when it was refused, or
// when no via of the net starts on the layer.
search_node_t* viaSiteNode(search_t& search, search_node_t& node, bool unconditional = false);

// The part of a stretch where a track's centre line can run.
box_t centreLineRange(const search_t& search, const box_t& stretch, int sides, int layer);
// Grows a box towards a limit on the given sides until the nearest obstacles.
box_t freeExtent(search_t& search, const box_t& box, const box_t& limit, int sides, int layer);

}  // namespace kavit
