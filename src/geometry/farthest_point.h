// How far something can go along a line, for tools that stop a track short of what is in its way.
#pragma once

#include <algorithm>

#include "geometry/coordinate.h"
#include "geometry/grid.h"

namespace kavit {

inline point_t pointAtShare(point_t from, point_t to, double share) {
  return {from.x + toCoord((to.x - from.x) * share), from.y + toCoord((to.y - from.y) * share)};
}

// `to` if reaches(to) holds, else the last point on a grid line for which it does, or `from`. What holds for
// a point must hold for all before it.
template <class Test>
point_t farthestPoint(point_t from, point_t to, coord_t grid, Test&& reaches) {
  if (from == to || reaches(to)) return to;
  const auto axis = std::abs(to.x - from.x) >= std::abs(to.y - from.y) ? &point_t::x : &point_t::y;
  point_t reached = from;
  for (coord_t blocked = to.*axis;;) {
    const coord_t middle = nearGridCoord((reached.*axis + blocked) / 2, grid);
    if (middle <= std::min(reached.*axis, blocked) || middle >= std::max(reached.*axis, blocked))
      return reached;
    const point_t point =
        pointAtShare(from, to, static_cast<double>(middle - from.*axis) / (to.*axis - from.*axis));
    if (reaches(point))
      reached = point;
    else
      blocked = middle;
  }
}

}  // namespace kavit
