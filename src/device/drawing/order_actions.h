// What the interpreter does for the orders that draw, and what it keeps from one order to the next.
#pragma once

#include "device/drawing/mapping.h"
#include "device/drawing/orders.h"
#include "device/drawing/shape_path.h"

namespace kavit::device {

// Runs on from one stream into the next.
struct unfinished_t {
  shape_path_t path;
  bool skipText = false;  // decluttered vectors, up to the next ETEXTVECOP
};

struct drawing_options_t {
  bool scanCircles = true;
  bool newWideArcMethod = true;
};

struct interpreter_t {
  draw_state_t& state;
  shape_path_t& path;
  bool& skipText;
  const drawing_options_t& options;

  screen::pixel_t map(point_t point) const { return vpMapPoint(state, point, true); }
  void flush() const {
    if (path.points.size() > 1) vpFlushShape(state, path);
  }
  // Makes the path end at the current point, after orders that have moved that without it.
  void resumePath() const {
    if (!path.points.empty() && (state.fillOpen || path.points.back() == state.devPoint)) return;
    flush();
    path.start(state.devPoint);
  }
};

// line_orders.cpp
void moveOrder(const interpreter_t& run, order16_t order);
void lineOrder(const interpreter_t& run, order16_t order);
void pointOrder(const interpreter_t& run, order16_t order);
void arcOrder(const interpreter_t& run, order16_t order);
void circleOrder(const interpreter_t& run, order16_t order);
void gridOrder(const interpreter_t& run, order16_t order);

// fill_orders.cpp
void startFillOrder(const interpreter_t& run, order16_t order);
void endFillOrder(const interpreter_t& run, order16_t order);
void rectangleOrder(const interpreter_t& run, order16_t order);
void filledCircleOrder(const interpreter_t& run, order16_t order);
void fingerOrBulletOrder(const interpreter_t& run, order16_t order);
void floodOrder(const interpreter_t& run, order16_t order);
void highlightOrder(const interpreter_t& run, order16_t order);

// text_orders.cpp
void hardwareTextOrder(const interpreter_t& run, order16_t order);
void textVectorsOrder(const interpreter_t& run, order16_t order);

}  // namespace kavit::device
