// Pins that still have no track need room to be left. Ways keep some distance from them where they can.
#pragma once

#include "geometry/types.h"

namespace kavit {

struct router_t;

// Pins of other nets without a track that copper of this size between two points crowds: two more tracks no
// longer fit in between. A way that turns near a pin takes more of its room, and so counts for each piece.
int crowdedPins(const router_t& router, point_t from, point_t to, coord_t size, int layer);

}  // namespace kavit
