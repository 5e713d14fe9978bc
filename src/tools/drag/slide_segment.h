// Slides a track sideways, parallel to itself: the tracks at its ends get longer or shorter. Where pushing is
// on it drives parallel tracks of other nets before it, which may drive others.
#pragma once

#include "tools/drag/drag_step.h"

namespace kavit {

struct design_t;

// Declines tracks that end on pads or vias, or lie at odd angles. Asks for the whole move to be cancelled
// when something would stay too close to what cannot give way.
drag_step_t slideSegment(design_t& design, item_t& track, point_t previous, point_t cursor);

}  // namespace kavit
