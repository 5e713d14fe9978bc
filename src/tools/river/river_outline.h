// The rings around obstacles along which a river route keeps its spacing.
#pragma once

#include <vector>

#include "tools/route/leg_reach.h"

namespace kavit {

// Counter-clockwise; the last corner is joined to the first one.
using ring_t = std::vector<point_t>;

// An octagon, or a hexagon around a track at an angle.
ring_t obstacleOutline(const design_t& design, item_t& obstacle, const leg_track_t& track);

// The outer border of both. The first one alone when they do not meet, unless it is empty.
ring_t mergeOutlines(const ring_t& first, const ring_t& second);

}  // namespace kavit
