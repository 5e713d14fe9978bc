// Drags at right angles: a track moves sideways, a via or corner along one axis, by the means of the push
// engine. Neighbours make room as far as the user's options allow; where they do not, the track keeps its
// place and only the rest of it follows the cursor.
#pragma once

#include "tools/drag/drag_step.h"

namespace kavit {

class push_engine_t;

class orthogonal_drag_t {
 public:
  explicit orthogonal_drag_t(push_engine_t& push) : push_(push) {}

  // Horizontal and vertical tracks, vias and junctions.
  drag_step_t step(item_t& item, point_t previous, point_t cursor);

 private:
  bool chooseAxis(const item_t& item, point_t cursor);

  push_engine_t& push_;
  bool diagonalGoesUp_ = false;  // what exactly diagonal steps do next; they take the axes in turns
};

}  // namespace kavit
