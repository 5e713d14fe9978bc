/*
 * Turns a sloping track into a row of boxes by cutting it at grid lines along one axis and giving
 * each piece the height that its copper needs there. Straight tracks get one box at once. The
 * staircase itself knows only the x axis, so a track that climbs along y is mirrored before and
 * after it.
 */
#include "design/items/track_rectangles.h"

#include <cmath>

#include "geometry/coordinate.h"
#include "geometry/grid.h"

namespace kavit {
namespace {

point_t swapAxes(point_t p) {
  return {p.y, p.x};
}

// A staircase along x.
std::vector<box_t> staircase(point_t from, point_t to, coord_t half, coord_t step, int mostSteps) {
  box_t whole = boxOfTwoPoints(from, to);
  whole.ll = {whole.ll.x - half, whole.ll.y - half};
  whole.ur = {whole.ur.x + half, whole.ur.y + half};
  const bool rightwards = from.x < to.x;
  const coord_t first = rightwards ? whole.ll.x : whole.ur.x;
  const coord_t last = rightwards ? whole.ur.x : whole.ll.x;

  std::vector<box_t> boxes;
  const coord_t run = std::abs(to.x - from.x);
  if (std::abs(to.y - from.y) > step) {
    const int64_t longest = int64_t{step} * mostSteps;
    // The step grows by a whole factor, rounded up. With a step of 10 and at most 100 steps,
    // longest is 1000; a run of 2500 gives (2500 + 999) / 1000 = 3, so the grid is 30.
    const int64_t stride = std::min<int64_t>(step * ((run + longest - 1) / longest), MAXCOORD);
    const auto grid = static_cast<coord_t>(stride);
    // Copper reaches further across the axis than across the track.
    const double slope = static_cast<double>(to.y - from.y) / (to.x - from.x);
    // At a slope of 1 and a half width of 10 this is about 14.1.
    const double reach = half * std::hypot(1, slope);
    const auto add = [&](coord_t x1, coord_t x2) {
      // Beyond the ends of the centre line the height stays that of the end, so the caps are not
      // carried on along the slope.
      const auto height = [&](coord_t x) {
        return from.y + (std::clamp(x, std::min(from.x, to.x), std::max(from.x, to.x)) - from.x) * slope;
      };
      const double low = std::min(height(x1), height(x2)) - reach;
      const double high = std::max(height(x1), height(x2)) + reach;
      boxes.push_back({{std::min(x1, x2), std::max(whole.ll.y, toCoord(std::floor(low)))},
                       {std::max(x1, x2), std::min(whole.ur.y, toCoord(std::ceil(high)))}});
    };
    coord_t x = first;
    coord_t next = rightwards ? gridBelow(from.x, grid) + grid : gridAbove(from.x, grid) - grid;
    // A cut has to lie before the far end, which leaves that end inside the last box.
    while (rightwards ? next < to.x : next > to.x) {
      add(x, next);
      x = next;
      next += rightwards ? grid : -grid;
    }
    // Without a cut between the ends there is no staircase, and the two boxes below are used.
    if (!boxes.empty()) {
      add(x, last);
      return boxes;
    }
  }
  // Low or short enough for one rectangle, which is cut at the far end.
  for (const auto& [x1, x2] : {std::pair{first, to.x}, std::pair{to.x, last}})
    boxes.push_back({{std::min(x1, x2), whole.ll.y}, {std::max(x1, x2), whole.ur.y}});
  return boxes;
}

}  // namespace

std::vector<box_t> trackRectangles(const line_t& line, coord_t width, char direction, coord_t step,
                                   int mostSteps) {
  const auto [from, to] = line;
  step = std::max(step, 1);
  // Rounded up, so that an odd width is still covered: 5 gives 3 on each side.
  const coord_t half = (width + 1) / 2;
  if (from.x == to.x || from.y == to.y) {
    const box_t box = boxOfTwoPoints(from, to);
    return {{{box.ll.x - half, box.ll.y - half}, {box.ur.x + half, box.ur.y + half}}};
  }
  const bool alongX =
      direction == 'X' || (direction != 'Y' && std::abs(to.x - from.x) >= std::abs(to.y - from.y));
  if (alongX) return staircase(from, to, half, step, mostSteps);
  std::vector<box_t> boxes = staircase(swapAxes(from), swapAxes(to), half, step, mostSteps);
  // Swapping the axes keeps the lower left corner the lower left one, so the boxes stay valid.
  for (box_t& box : boxes) box = {swapAxes(box.ll), swapAxes(box.ur)};
  return boxes;
}

}  // namespace kavit
