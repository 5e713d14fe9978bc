// Drags at 45 degrees: a corner moves so that its tracks stay orthogonal or diagonal, and a diagonal piece
// moves sideways between the tracks that it joins.
#pragma once

#include "tools/drag/drag_step.h"

namespace kavit {

struct design_t;

// Declines where the tracks could not keep their angles. Where two diagonals are drawn out to the corner that
// they cut off, nothing is left to drag.
drag_step_t dragCorner45(design_t& design, item_t& junction, point_t previous, point_t cursor);
drag_step_t dragDiagonal(design_t& design, item_t& track, point_t previous, point_t cursor);

}  // namespace kavit
