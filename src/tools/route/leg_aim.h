// Where the legs of a manual route are to go: from the start over a corner to a target, at the angles that
// the user works with.
#pragma once

#include <optional>
#include <vector>

#include "geometry/types.h"
#include "tools/route/route_tail.h"

namespace kavit {

struct leg_aim_t {
  point_t corner, target;  // the corner is the start when there is one leg
};

// Copper of the net at which the route may end: not where it starts, nor what it is attached to.
bool isRouteGoal(const route_tail_t& tail, item_t& item);

// The last fixed leg when the cursor is on it: a click there takes back the rest of it. Null at fixed angles,
// where the way there runs along it by itself.
const item_t* lastLegAt(design_t& design, const route_tail_t& tail, point_t cursor);

// Onto such copper near the cursor, or else onto the last leg or the grid.
point_t snapCursor(design_t& design, const route_tail_t& tail, point_t cursor);

// With an anchor the first leg runs along that line.
leg_aim_t aimLegs(point_t start, point_t cursor, const std::optional<line_t>& anchor, int angle);

// Where the way to the cursor leaves the track before the start, when that spares it a hook at the start.
std::optional<point_t> cornerBeforeStart(point_t start, point_t cursor, const line_t& track, int angle);

}  // namespace kavit
