// Pixels as the display package and the widgets need to know them: in the world coordinates of a viewport's
// stream. For a stream that is no viewport the answer is false, and nothing is changed.
#pragma once

#include <string_view>

#include "device/viewports/view_id.h"
#include "runtime/point.h"

namespace kavit {

// The pixel in the viewport's window, y downwards.
bool vWorldToDevice(view_id stream, point_t world, point_t& pixel);
// The window that the last window order set.
bool vgetDeviceWindow(view_id stream, box_t& window);

// The point goes to its pixel, moves by n pixels (right, up or both) and comes back.
bool vRoundToPixel(view_id stream, point_t& point);
bool vRoundToPixelOffset(view_id stream, point_t& point, int n);
bool vOffsetPixelsX(view_id stream, point_t& point, int n);
bool vOffsetPixelsY(view_id stream, point_t& point, int n);

bool vRoundWidthToPixels(view_id stream, coord_t& width);
bool vRoundHeightToPixels(view_id stream, coord_t& height);
// The distance and n pixels more, without a sign.
bool vWorldWidthOfPixels(view_id stream, coord_t& width, int n);
bool vWorldHeightOfPixels(view_id stream, coord_t& height, int n);

struct hardware_text_metrics_t {
  point_t origin;
  coord_t height = 0, width = 0;                               // of a character cell
  float barFactor = 0.125f, gapFactor = 0, lineFactor = 1.2f;  // parts of these
};
bool vHardwareTextMetrics(view_id stream, int font, hardware_text_metrics_t& metrics);

struct text_extent_t {
  coord_t width = 0, height = 0, descent = 0;  // the height is that above the base line
};
bool vTextExtent(view_id stream, int font, std::string_view text, text_extent_t& extent);
bool vTextExtentPixels(view_id stream, int font, std::string_view text, text_extent_t& extent);

// What the bitmap covers when its hot spot is at `at`.
bool vgetBitmapBox(view_id stream, int32_t bitmap, point_t at, box_t& box);
bool vgetIconBox(view_id stream, int32_t icon, coord_t& width, coord_t& height);

}  // namespace kavit
