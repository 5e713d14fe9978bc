// Divides an open pane into two, three or four.
// The programs here call nothing of this.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "device/viewports/view_id.h"

namespace kavit {

// Each mode's panes, in the order of their names.
enum split_mode_t : int {
  SPLIT_LEFT_RIGHT = 1,
  SPLIT_LOWER_UPPER = 2,
  SPLIT_LEFT_WHOLE = 3,   // left; lower right, upper right
  SPLIT_UPPER_WHOLE = 4,  // upper; lower left, lower right
  SPLIT_RIGHT_WHOLE = 5,  // right; lower left, upper left
  SPLIT_LOWER_WHOLE = 6,  // lower; upper left, upper right
  SPLIT_QUARTERS = 7,     // lower left, upper left, upper right, lower right
};

// The dividing lines are in percent of the pane. The pane is closed, and its definition goes unless one of
// the names is its own. 0 with the handles of the new panes, or -1.
int vsplitPane(view_id pane, int mode, double xPercent, double yPercent, std::span<const std::string> names,
               std::vector<view_id>& streams);

}  // namespace kavit
