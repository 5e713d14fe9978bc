// Pins that still have no track need room to be left. Ways keep some distance from them where they can.
#pragma once

#include "geometry/types.h"

namespace kavit {

struct router_t;

// Pins of other nets without a track that copper of this size between two points would crowd: two more tracks
// no longer fit in between.
int crowdedPins(const router_t& router, point_t from, point_t to, coord_t size, int layer);

}  // namespace kavit
