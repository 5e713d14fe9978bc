// Bends the straight way of a river route around what it clashes with, by the shorter side.
#pragma once

#include <vector>

#include "tools/route/leg_reach.h"

namespace kavit {

// `way` has the corners between two items. False when something that it cannot get around stays in the way.
bool detourObstacles(design_t& design, const leg_track_t& track, std::vector<point_t>& way, item_t& from,
                     item_t& to);

}  // namespace kavit
