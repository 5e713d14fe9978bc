// The pixels of a viewport in its world units. Widgets put their edges on pixels, so that lines stay one
// pixel apart whatever the scale.
#pragma once

#include "display/display.h"

namespace kavit::widgets {

class pixel_grid_t {
 public:
  explicit pixel_grid_t(view_id view) : view_(view) {}

  // The world size of so many pixels; at least 1.
  coord_t width(int pixels) const;
  coord_t height(int pixels) const;
  point_t pixel() const { return {width(1), height(1)}; }

  point_t rounded(point_t point) const;
  box_t rounded(const box_t& box) const { return {rounded(box.ll), rounded(box.ur)}; }
  coord_t roundedWidth(coord_t width) const;
  // The pixel that lies so many to the right and above.
  point_t offset(point_t point, int right, int up) const;
  // In the viewport's window, with y downwards.
  point_t onDevice(point_t point) const;

 private:
  view_id view_;
};

}  // namespace kavit::widgets
