// The path in which the interpreter gathers thin lines and the contours of a filled shape, until something
// else has to be drawn.
#pragma once

#include <vector>

#include "device/drawing/draw_state.h"
#include "screen/painter.h"

namespace kavit::device {

struct shape_path_t {
  std::vector<screen::pixel_t> points;
  std::vector<size_t> breaks;  // the points that begin a further contour, in ascending order

  void start(screen::pixel_t point) {
    points.assign(1, point);
    breaks.clear();
  }
  void lineTo(screen::pixel_t point) { points.push_back(point); }
  void moveTo(screen::pixel_t point) {
    if (!points.empty()) breaks.push_back(points.size());
    points.push_back(point);
  }
};

// Draws the path as a line, or fills it while a filled shape is open. Its last point stays.
void vpFlushShape(const draw_state_t& state, shape_path_t& path);

// A shape of fewer points is left to the painter, as one polygon. At first none is; with -1 all are.
void vpSetFillThreshold(int points);

// Even-odd over all contours, in trapezoids of one row. As with the painter's polygons, right and bottom
// edges are left out.
void vddFillTrapezoids(const screen::painter_t& painter, const shape_path_t& path);

}  // namespace kavit::device
