// The two ways in which input itself moves the pointer: a cursor key steps it over the grid, and at the edge
// of a window it is thrown back while the view pans.
#pragma once

#include "device/input/graphics_input.h"

namespace kavit::device {

// In the input viewport; not beyond what that shows.
void stepPointer(const viewport_t& input, grid_direction_t direction);
// Nothing unless the pointer is in the window's pan zone.
void panAtEdge(viewport_t& window);

}  // namespace kavit::device
