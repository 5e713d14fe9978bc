// How a box or a point lies to a viewport, for those who redraw, clip or place something. All is in pixels of
// the viewport's window, with both corners inside and y upwards.
#pragma once

#include <optional>

#include "runtime/point.h"

namespace kavit {

struct viewport_t;

// The first two ask about the viewport's rectangle, the third about its drawing area.
bool vddBoxInWindow(const viewport_t& viewport, const box_t& box);
bool vddBoxOverlapsWindow(const viewport_t& viewport, const box_t& box);
bool vddBoxOverlapsArea(const viewport_t& viewport, const box_t& box);
// For two of the same window.
bool vddViewportsOverlap(const viewport_t& one, const viewport_t& other);
// One of the parts that no pane covers; nothing, after a report, when there are not so many.
std::optional<box_t> vddVisRectAt(const viewport_t& viewport, int index);
// Clips drawing to that part, and with WHOLE_CLIP to what the viewport was clipped to before.
constexpr int WHOLE_CLIP = 100;
bool vddClipToVisRect(viewport_t& viewport, int index);

// ---- The current viewport. Without one, sizes are 0 and every point is inside.

enum window_side_t : int {
  INSIDE_WINDOW = 0,
  LEFT_OF_WINDOW = -1,
  RIGHT_OF_WINDOW = -2,
  BELOW_WINDOW = -3,
  ABOVE_WINDOW = -4
};
window_side_t vddSideCrossed(point_t point);
point_t vddClampToWindow(point_t point);
point_t vddCurrentWindowSize();
point_t vddCurrentAreaSize();

// Both coordinates are in percent of the screen's shorter side, so that a square stays one.
point_t vddPercentOfShorterSide(real_point_t percent);

}  // namespace kavit
