// The steps of the search: seeds around the source, regions of free space grown from a node, the nodes along
// their border, vias to other layers.
#pragma once

#include <vector>

#include "design/records/group.h"
#include "router/search/search_node.h"

namespace kavit {

struct router_t;

void seedSearch(router_t& router, group_t& source);

void expandSearchNode(router_t& router, search_node_t& node);   // ordinary nodes
void expandSpecialNode(router_t& router, search_node_t& node);  // via nodes and areas

box_t growSearchRegion(router_t& router, const search_node_t& node);
void sweepNodeSides(router_t& router, search_node_t& node);
bool regionMeetsOtherNet(router_t& router, const box_t& region, const search_node_t& node);
void expandVias(router_t& router, search_marker_t& region);
// Adds the layer's via cost to a node that stands for via sites, and offers it. Null when it was refused, or
// when no via of the net starts on the layer.
search_node_t* viaSiteNode(router_t& router, search_node_t& node, bool unconditional = false);

// The part of a stretch where a track's centre line can run.
box_t centreLineRange(const router_t& router, const box_t& stretch, int sides, int layer);
// Grows a box towards a limit on the given sides until the nearest obstacles.
box_t freeExtent(router_t& router, const box_t& box, const box_t& limit, int sides, int layer);

}  // namespace kavit
