/*
 * Moves the pointer on the program's own account, by way of warpPointer, which also stores the new
 * position. stepPointer picks a target from the grid and the size of its steps in pixels.
 * panAtEdge compares the stored position with the pan zone, pushes the item that pans the view and
 * throws the pointer back, remembering the target so that its own move does not pan again.
 */
#include "device/input/pointer_moves.h"

#include <algorithm>
#include <utility>

#include "device/drawing/world_units.h"
#include "device/input/echo.h"
#include "device/input/pointer.h"
#include "device/input/typeahead.h"
#include "device/viewports/viewport.h"

namespace kavit::device {

namespace {

using screen::pixel_t;

// A grid that is finer than this many pixels cannot be aimed at.
constexpr int FINEST_STEP = 3;

// One pixel that way.
pixel_t unitOf(grid_direction_t direction) {
  using enum grid_direction_t;
  return {(direction == right) - (direction == left), (direction == down) - (direction == up)};
}

// The sign of the distance along the direction: from (10, 5) going right, (12, 40) is ahead
// because 2 is positive, while (10, 40) is not.
bool liesAhead(pixel_t place, pixel_t from, pixel_t unit) {
  return (place.x - from.x) * unit.x + (place.y - from.y) * unit.y > 0;
}

pixel_t pixelOf(const viewport_t& viewport, point_t point) {
  vWorldToDevice(viewport.stream, point, point);
  return {point.x, point.y};
}

int pixelsPerStep(int pixels, int steps) {
  return steps > 0 ? pixels / steps : 0;
}

}  // namespace

void stepPointer(const viewport_t& input, grid_direction_t direction) {
  const box_t shown = vddShownWindow(input.state);
  const screen::pixel_box_t area = input.state.areaA;
  const pixel_t from = winPointerPosition(), unit = unitOf(direction);
  const auto moveTo = [&](pixel_t place) { warpPointer(input, place); };

  const point_t nearest = readPointer().snapped, steps = ginGridCells(shown.ll, shown.ur);
  point_t next = nearest;
  ginStepPoint(next, direction);
  const bool hasSteps = steps.x > 0 && steps.y > 0;
  // At the last grid point in view the key does nothing, since the step beyond it had to be
  // clamped.
  if (hasSteps && ginClampToGridArea(next, shown.ll, shown.ur)) return;

  const int stepSize = std::max(pixelsPerStep(area.width, steps.x), pixelsPerStep(area.height, steps.y));
  if (!hasSteps || stepSize < FINEST_STEP) {
    moveTo({std::max(std::min(from.x + unit.x, area.right() - 1), area.x),
            std::max(std::min(from.y + unit.y, area.bottom() - 1), area.y)});
  } else if (stepSize == FINEST_STEP) {
    // At this size the rounding of pixels can leave the next point level with or behind the
    // pointer, and the key would seem dead; a second step gets past it. The other axis keeps its
    // pixel, so the pointer does not drift sideways.
    if (!liesAhead(pixelOf(input, next), from, unit)) {
      ginStepPoint(next, direction);
      ginClampToGridArea(next, shown.ll, shown.ur);
    }
    const pixel_t to = pixelOf(input, next);
    moveTo(unit.x != 0 ? pixel_t{to.x, from.y} : pixel_t{from.x, to.y});
  } else {
    // Between grid points the nearest one may already be the goal. From x 100 going right, a
    // nearest point at 104 is taken; if it is at 98, the one after it is.
    moveTo(pixelOf(input, liesAhead(pixelOf(input, nearest), from, unit) ? nearest : next));
  }
}

void panAtEdge(viewport_t& window) {
  draw_state_t& state = window.state;
  if (state.panZonePercent == 0 || vddMotionBlock()) return;
  const pixel_t at = winPointerPosition();
  // The pointer's way back from a pan is a move, too. In a large zone it would start the next one, for ever.
  if (std::exchange(state.panReturn, std::nullopt) == at) return;
  // With a window 800 pixels wide and a step of 10 percent, the pointer goes back by 80 pixels,
  // away from the edge that it touched.
  const int across = state.windowBox.width * state.panStepPercent / 100;
  const int down = state.windowBox.height * state.panStepPercent / 100;
  const auto pan = [&](std::string_view item, int dx, int dy) {
    vddEndEcho();
    vddPushInput(item);
    state.panReturn = pixel_t{at.x + dx, at.y + dy};
    warpPointer(window, *state.panReturn);
  };

  if (at.x <= state.panZone.left)
    pan("\033fv\n", across, 0);
  else if (at.x >= state.panZone.right)
    pan("\033fx\n", -across, 0);
  else if (at.y <= state.panZone.top && at.y > state.areaA.y)
    pan("\033fy\n", 0, down);
  else if (at.y >= state.panZone.bottom)
    pan("\033fz\n", 0, -down);
}

}  // namespace kavit::device
