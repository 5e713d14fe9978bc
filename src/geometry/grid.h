// Snapping coordinates to a grid. A grid of 0 or less leaves every coordinate where it is.
#pragma once

#include <cstdint>

#include "geometry/types.h"
#include "runtime/failures/failure.h"

namespace kavit {

// x rounded down to a multiple of the step.
inline coord_t gridBelow(coord_t x, coord_t step) {
  if (step <= 0) return x;
  require(x >= 2 * MINCOORD);
  const coord_t rest = x % step;
  return static_cast<coord_t>(int64_t{x} - rest - (rest < 0 ? step : 0));
}

// x rounded up to a multiple of the step.
inline coord_t gridAbove(coord_t x, coord_t step) {
  if (step <= 0) return x;
  require(x <= 2 * MAXCOORD);
  const coord_t rest = x % step;
  return static_cast<coord_t>(int64_t{x} - rest + (rest > 0 ? step : 0));
}

// The nearest multiple of the step; a coordinate half way between two goes down.
inline coord_t nearGridCoord(coord_t x, coord_t step) {
  if (step <= 0) return x;
  const coord_t rest = x % step;
  const coord_t down = rest < 0 ? rest + step : rest, up = step - down;
  return up < down ? gridAbove(x, step) : gridBelow(x, step);
}

inline point_t nearGridPoint(point_t p, coord_t step) {
  return {nearGridCoord(p.x, step), nearGridCoord(p.y, step)};
}

inline box_t snapRectOutward(const box_t& box, coord_t step) {
  return {{gridBelow(box.ll.x, step), gridBelow(box.ll.y, step)},
          {gridAbove(box.ur.x, step), gridAbove(box.ur.y, step)}};
}
inline box_t snapRectToInside(const box_t& box, coord_t step) {
  return {{gridAbove(box.ll.x, step), gridAbove(box.ll.y, step)},
          {gridBelow(box.ur.x, step), gridBelow(box.ur.y, step)}};
}

}  // namespace kavit
