// Bends the straight way of a river route around what it clashes with, by the shorter side.
#pragma once

#include <vector>

#include "tools/route/leg_reach.h"

namespace kavit {

// `way` has the corners from start to end. What cannot be got around stays in the way. `endPad` may be null;
// no detour touches it except to end there.
void detourObstacles(design_t& design, const leg_track_t& track, std::vector<point_t>& way, item_t* endPad);

}  // namespace kavit
