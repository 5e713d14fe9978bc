// Where the centre of a round via is too close to a turned pad. The boxes that stand for such a pad reach far
// beyond its copper, and would close the sites between it and its neighbours.
#pragma once

#include <vector>

#include "geometry/shape.h"
#include "geometry/types.h"

namespace kavit {

// Adds boxes that hold, strictly inside, the points of the grid that are nearer than the distance to an
// outline placed at a position: row by row, from the first such point of a row to the last.
void addOutlineKeepOuts(const outline_t& outline, point_t position, coord_t distance, coord_t grid,
                        std::vector<box_t>& keepOuts);

}  // namespace kavit
