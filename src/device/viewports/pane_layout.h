// Where panes lie in their parents and windows on the screen, and how the driver follows when a window's size
// changes.
#pragma once

#include "device/viewports/viewport.h"

namespace kavit::device {

// Puts each pair in order, and keeps it within 0 to 100.
void setPercentArea(viewport_t& viewport, percent_point_t corner, percent_point_t opposite);

// Places a pane in what is left of its parent's area; a tiled one takes its strip off that.
void layOutPane(viewport_t& pane, bool notify);
// All panes of a parent, and theirs, from the parent's whole area. With `restack` each also comes over its
// parent.
void layOutPanesOf(viewport_t& parent, bool restack, bool notify);

// Takes over the size and the place that a viewport's window has now.
void refreshGeometry(viewport_t& window, bool notify);
// The place of the frame and the size of the client area that the viewport's corners on the screen ask for.
screen::pixel_box_t windowPlaceOf(const viewport_t& window);

// A box of the viewport's window as the rooms above take it: with both corners inside, and y upwards.
box_t upwards(const viewport_t& viewport, const screen::pixel_box_t& box);

}  // namespace kavit::device
