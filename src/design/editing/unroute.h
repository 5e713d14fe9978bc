// Takes tracks and vias out of the routing. The net stays described: where copper falls apart an open
// connection takes its place.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

void unrouteItem(design_t& design, item_t& item);  // a track or via; other items stay
void unrouteItems(design_t& design,
                  const std::vector<item_t*>& items);  // in a deferred bracket, deleted ones skipped
int removeTrackSegment(design_t& design, item_t& track);
item_t* removeVia(design_t& design, item_t& via);  // the neighbour that took over its contacts
void removeJunctionFromGroup(design_t& design, item_t& item);

}  // namespace kavit
