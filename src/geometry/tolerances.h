// How generous intersections are at the ends of segments and at tangents. Both tolerances are 0 until set.
#pragma once

#include "geometry/types.h"

namespace kavit {

void setEndTolerance(coord_t tolerance);
coord_t getEndTolerance();
// A line that misses a circle by no more than this still touches it.
void setTangentTolerance(coord_t tolerance);
coord_t getTangentTolerance();

// Within the end tolerance on both axes.
bool pointsNear(point_t p, point_t q);
// -1 before the start a, 1 beyond the end b, 0 within the segment's extent or near one of its ends.
int positionAlongSegment(point_t p, point_t a, point_t b);

}  // namespace kavit
