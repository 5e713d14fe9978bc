// Circles and arcs in pixels: disks and rings made of rows, and curves traced into a shape path.
#pragma once

#include "device/drawing/shape_path.h"

namespace kavit::device {

struct pixel_arc_t {
  screen::pixel_t start, end, centre;
  int radius = 0;
  bool clockwise = false;  // as seen on the screen
  bool longWay = false;    // decides when the two ends are too close to tell
};

// Adds the arc to the path, with an edge to its start.
void vpgenarc(shape_path_t& path, const pixel_arc_t& arc);
// Adds the circle as a contour of its own.
void vddGenCircle(shape_path_t& path, screen::pixel_t centre, int radius);

inline screen::pixel_box_t boxOfCircle(screen::pixel_t centre, int radius) {
  return {centre.x - radius, centre.y - radius, 2 * radius, 2 * radius};
}

// With the back end's painter. Both reach `radius` pixels to every side of the centre.
void vpDisk(screen::pixel_t centre, int radius, bool fill);
void vpWideCircle(screen::pixel_t centre, int radius, int width);
// Without the rightmost column and the bottom row, like the polygon whose end it rounds off.
void vpEndDisk(screen::pixel_t centre, int radius);

}  // namespace kavit::device
