// Bends the straight way of a river route around what it clashes with, by the shorter side.
#pragma once

#include <vector>

#include "tools/route/leg_reach.h"

namespace kavit {

class closed_sides_t;

// `way` has the corners between two items. False when something that it cannot get around stays in the way;
// then the way only keeps to the open sides of its own pads.
bool detourObstacles(design_t& design, const leg_track_t& track, const closed_sides_t& closed,
                     std::vector<point_t>& way, item_t& from, item_t& to);

}  // namespace kavit
