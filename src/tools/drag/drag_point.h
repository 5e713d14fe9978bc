// Drags at any angle: a via, bond pad or junction moves freely and its tracks follow; a track gets a corner
// under the cursor.
#pragma once

#include "tools/drag/drag_step.h"

namespace kavit {

struct design_t;

drag_step_t dragPointItem(design_t& design, item_t& item, point_t previous, point_t cursor);
// The corner is what is dragged from then on.
drag_step_t dragTrackToCorner(design_t& design, item_t& track, point_t previous, point_t cursor);

}  // namespace kavit
