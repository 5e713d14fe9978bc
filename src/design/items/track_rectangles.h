// Covers a track's copper with rectangles, as the spatial tree and the router see it.
#pragma once

#include <vector>

#include "geometry/types.h"

namespace kavit {

constexpr int MAX_STAIRCASE_STEPS = 100;

// From the track's start to its end: one rectangle for a horizontal or vertical track, a staircase for one at
// an angle. It climbs along x on an X layer, along y on a Y layer, else along the longer way, with a
// rectangle a step; so many steps that they pass the limit are made longer. Each end of the centre line lies
// in a rectangle of its own.
std::vector<box_t> trackRectangles(const line_t& line, coord_t width, char direction, coord_t step,
                                   int mostSteps = MAX_STAIRCASE_STEPS);

}  // namespace kavit
