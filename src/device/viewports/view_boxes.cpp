/*
 * Answers where boxes and points lie relative to a viewport, and clips drawing to its uncovered
 * parts. The state keeps pixel boxes of the window, which device::upwards turns into the boxes
 * that callers use, so that the answers are plain comparisons of corners. The functions for the
 * current viewport fall back to a neutral answer when there is none.
 */
#include "device/viewports/view_boxes.h"

#include <algorithm>
#include <cmath>

#include "device/drawing/attributes.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/pane_layout.h"
#include "device/viewports/viewport.h"
#include "device/viewports/visible_parts.h"
#include "runtime/program/log.h"

namespace kavit {

namespace {

box_t outerBoxOf(const viewport_t& viewport) {
  return device::upwards(viewport, viewport.state.windowBox);
}

std::optional<screen::pixel_box_t> visiblePart(const viewport_t& viewport, int index) {
  const visible_parts_t parts = vddVisiblePartsOf(viewport, viewport.state.windowBox);
  if (index >= 0 && index < std::ssize(parts)) return parts[index];
  logFprintf(stderr, "DPX ERROR : invalid visrect %d\n", index);
  return std::nullopt;
}

point_t sizeOfCurrent(screen::pixel_box_t draw_state_t::*box) {
  const viewport_t* const current = vddCurrentViewport();
  return current ? point_t{(current->state.*box).width, (current->state.*box).height} : point_t{};
}

}  // namespace

// Two corners are enough: a box with upright sides lies inside another as soon as both opposite
// corners do.
bool vddBoxInWindow(const viewport_t& viewport, const box_t& box) {
  return pointInBox(box.ll, outerBoxOf(viewport)) && pointInBox(box.ur, outerBoxOf(viewport));
}

bool vddBoxOverlapsWindow(const viewport_t& viewport, const box_t& box) {
  return boxesOverlap(outerBoxOf(viewport), box);
}

bool vddBoxOverlapsArea(const viewport_t& viewport, const box_t& box) {
  return boxesOverlap(device::upwards(viewport, viewport.state.areaA), box);
}

bool vddViewportsOverlap(const viewport_t& one, const viewport_t& other) {
  return !intersection(one.state.windowBox, other.state.windowBox).empty();
}

std::optional<box_t> vddVisRectAt(const viewport_t& viewport, int index) {
  const std::optional<screen::pixel_box_t> part = visiblePart(viewport, index);
  return part ? std::optional(device::upwards(viewport, *part)) : std::nullopt;
}

bool vddClipToVisRect(viewport_t& viewport, int index) {
  // WHOLE_CLIP is tested first and so never counts as the index of a part. If there is no such
  // part, neither the current viewport nor its clip changes.
  const std::optional<screen::pixel_box_t> clip =
      index == WHOLE_CLIP ? viewport.state.savedClip : visiblePart(viewport, index);
  if (!clip) return false;
  vddSelectViewport(&viewport);
  vddSetClipRect(viewport.state, *clip);
  return true;
}

// Sideways wins over up and down: for a window from (0, 0) to (99, 49) the point (-5, 80) is
// clamped to (0, 49) and counts as LEFT_OF_WINDOW.
window_side_t vddSideCrossed(point_t point) {
  const point_t inside = vddClampToWindow(point);
  if (point.x != inside.x) return point.x < inside.x ? LEFT_OF_WINDOW : RIGHT_OF_WINDOW;
  if (point.y != inside.y) return point.y < inside.y ? BELOW_WINDOW : ABOVE_WINDOW;
  return INSIDE_WINDOW;
}

point_t vddClampToWindow(point_t point) {
  if (!vddCurrentViewport()) return point;
  const box_t box = outerBoxOf(*vddCurrentViewport());
  // The lower left corner is applied last, so it wins if the box is empty and its corners are
  // crossed.
  return {std::max(std::min(point.x, box.ur.x), box.ll.x), std::max(std::min(point.y, box.ur.y), box.ll.y)};
}

point_t vddCurrentWindowSize() {
  return sizeOfCurrent(&draw_state_t::windowBox);
}

point_t vddCurrentAreaSize() {
  return sizeOfCurrent(&draw_state_t::areaA);
}

point_t vddPercentOfShorterSide(real_point_t percent) {
  int width = 0, height = 0;
  // On a screen of 1000 by 800, 50 and 25 percent give 400 and 200 pixels, both taken from the
  // 800.
  vgetScreenSize(width, height);
  const auto pixels = [&](double part) {
    return static_cast<coord_t>(std::lround(std::min(width, height) * part / 100));
  };
  return {pixels(percent.x), pixels(percent.y)};
}

}  // namespace kavit
