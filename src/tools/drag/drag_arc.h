// Drags for curved routes: a track bends through the cursor; a corner becomes an arc that touches both of its
// tracks and grows with the distance of the cursor.
#pragma once

#include <optional>

#include "tools/drag/drag_step.h"

namespace kavit {

struct design_t;

// The bulge of the arc from start to end through a point; 0 when the three lie on a line, or nearly
// so with the point beyond an end.
int16_t bulgeThrough(point_t start, point_t end, point_t through);
drag_step_t bendTrack(design_t& design, item_t& track, point_t previous, point_t cursor);

// Where the tracks on both sides of an arc would meet. Of a junction: its place, when it is the corner of two
// straight tracks. None when there is nothing to round.
std::optional<point_t> findFilletCorner(const item_t& item);
// Whether the cursor is outside the bend of this junction, where no arc can follow it.
bool staysSharp(const item_t& corner, point_t cursor);
// What is dragged from then on is the arc, and again a junction when it has shrunk to nothing.
drag_step_t dragFillet(design_t& design, item_t& item, point_t previous, point_t cursor);

}  // namespace kavit
