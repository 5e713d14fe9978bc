/*
 * Turns the device's conversion calls, which write into their arguments, into functions that
 * return a value. Points and widths are therefore taken by value, and the caller's own stay
 * untouched.
 */
#include "widgets/look/pixel_grid.h"

#include <algorithm>

#include "device/drawing/world_units.h"

namespace kavit::widgets {

coord_t pixel_grid_t::width(int pixels) const {
  coord_t width = 0;
  vWorldWidthOfPixels(view_, width, pixels);
  // Where a pixel is smaller than a world unit the result could be 0, and lines inset by it would
  // coincide.
  return std::max(width, 1);
}

coord_t pixel_grid_t::height(int pixels) const {
  coord_t height = 0;
  vWorldHeightOfPixels(view_, height, pixels);
  return std::max(height, 1);
}

point_t pixel_grid_t::rounded(point_t point) const {
  vRoundToPixel(view_, point);
  return point;
}

coord_t pixel_grid_t::roundedWidth(coord_t width) const {
  vRoundWidthToPixels(view_, width);
  return width;
}

point_t pixel_grid_t::offset(point_t point, int right, int up) const {
  vOffsetPixelsX(view_, point, right);
  vOffsetPixelsY(view_, point, up);
  return point;
}

point_t pixel_grid_t::onDevice(point_t point) const {
  point_t pixel;
  vWorldToDevice(view_, point, pixel);
  return pixel;
}

}  // namespace kavit::widgets
