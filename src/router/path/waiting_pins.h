// Pins that still have no track need room to be left. Ways keep some distance from them where they can.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct search_t;

bool isWaitingPin(const item_t& item, const net_t* routed);
// Copper of this size that comes so near to a waiting pin crowds it: two more tracks, or a via, no longer
// fit in between.
coord_t waitingPinReach(const search_t& search, coord_t size, int layer);
// Waiting pins that copper of this size at a point crowds.
int crowdedPins(const search_t& search, point_t at, coord_t size, int layer);

}  // namespace kavit
