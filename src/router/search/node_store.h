// All nodes of one search: finds a rectangle that is stored already, keeps the open ones in order, remembers
// the best target reached. The order is part of the router's behaviour; see compareSearchNodes.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "design/items/spatial_tree.h"
#include "router/search/search_node.h"

namespace kavit {

struct router_t;

// Emptied and set up for a new search.
void resetNodeStore(router_t& router, int effortMode);

// Offers a node. The stored one (new, replaced or kept), or null when it was refused. `unconditional` skips
// the tests against the best target.
search_node_t* pushSearchNode(router_t& router, search_node_t& candidate, bool unconditional = false);
search_node_t* popBestNode(router_t& router);  // null when none is open
void discardSearchNode(router_t& router, search_node_t* node);
search_node_t* findCheapestSeed(router_t& router, const search_node_t& node);
int compareSearchNodes(const router_t& router, const search_node_t& a, const search_node_t& b);

bool boundReached(const router_t& router, int32_t cost, int32_t estimate);
bool searchShouldStop(const router_t& router, const search_node_t& node);
int storedNodes(const router_t& router);
const std::vector<search_node_t*>& reachedTargets(const router_t& router);

// Markers of explored regions.
search_marker_t* makeFloodMarker(router_t& router, const box_t& box, int layer);
void attachNodeToMarker(router_t& router, search_node_t& node, search_marker_t& marker);
void deleteSearchMarkers(router_t& router);
// Where makeFloodMarker puts them: finds markers by box and layer.
const spatial_tree_t& markerIndex(const router_t& router);

}  // namespace kavit
