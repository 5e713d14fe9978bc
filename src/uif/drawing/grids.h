// Grids that windows show, and that the pointer snaps to.
#pragma once

#include "uif/windows/window.h"

namespace kavit::uif {

// The part of its grid that lies in the area, if it shows one.
void uifDrawWindowGrid(const UIFwindow_t& window, const UIFrect_t& area);
// Tells its viewport the grid that the pointer snaps to.
void applySnapGrid(const UIFwindow_t& window);
void resetGrids();

}  // namespace kavit::uif
