// What graphics input keeps for each viewport that takes orders.
#pragma once

#include <functional>

#include "device/input/graphics_input.h"
#include "runtime/point.h"
#include "screen/pixels.h"

namespace kavit::device {

struct snap_settings_t {
  point_t step{1, 1};
  point_t reference;
  point_t origin;
  snap_mode_t mode = SNAP_GRID;
  bool diagonalOnGrid = false;
};

struct gin_position_t {
  point_t raw, snapped;
};

enum class corner_t { unchanged, lower_left, lower_right, upper_left, upper_right };

struct readout_t {
  bool shown = false;
  bool stale = true;  // the pointer has moved since it was drawn
  bool useSnapped = true;
  corner_t corner = corner_t::upper_left;
  int textColour = 7, backgroundColour = 0;
  screen::pixel_box_t box;
  point_t offset;
  double scale = 1;
  int decimals = 0;
};

struct gin_record_t {
  gin_position_t pointer;  // where the last message found it
  gin_position_t cursor;   // where the reader has got to
  gin_position_t anchor;
  snap_settings_t snap, savedSnap;
  readout_t readout;
  std::function<bool()> cursorKeysMove;
};

}  // namespace kavit::device
