// The angle of the corner between two consecutive edges. Outline offsetting, mitring and guided routing ask
// it.
#pragma once

#include "geometry/types.h"

namespace kavit {

// Degrees in [0, 360) from the way back along prev to the way on along next, measured on one side of the
// path: with RIGHT_TURN_WIDE a turn to the right (a clockwise outline's convex corner) shows more than 180,
// with LEFT_TURN_WIDE one to the left. 0 when the edges do not meet, go straight on or turn right back.
enum class corner_side_t { LEFT_TURN_WIDE = 0, RIGHT_TURN_WIDE = 1 };
double cornerAngle(const edge_t& prev, const edge_t& next, corner_side_t side);

}  // namespace kavit
