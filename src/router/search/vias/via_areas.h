// Stretches of possible via centres beside an explored region. They wait in the open list as one node, and
// only when its turn comes are the sites in it worked out.
#pragma once

#include "router/search/search_node.h"

namespace kavit {

struct search_t;

// Offers a node for what lies on the via grid. Nothing on layers without vias.
void offerViaArea(search_t& search, search_marker_t& region, const box_t& centres);
// The same for vias that cross other routing, at an extra price for having to.
void offerCrossingArea(search_t& search, search_marker_t& region, const box_t& centres, int32_t price);
// The least cost of a way through one of the centres.
int32_t viaAreaCost(search_t& search, search_marker_t& region, const box_t& centres);

// Works out the sites, and offers what does not fit into one search again.
void scanViaArea(search_t& search, search_marker_t& region, const box_t& centres);
void scanCrossingArea(search_t& search, search_marker_t& region, const box_t& centres);

}  // namespace kavit
