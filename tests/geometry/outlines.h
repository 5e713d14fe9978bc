// Outlines and bulges that tests of geometry share.
#pragma once

#include "geometry/edge.h"

namespace kavit {

constexpr int16_t HALF = 16383, QUARTER = 8192;  // of a circle

inline outline_t square(coord_t low, coord_t high) {
  const auto edges = boxOutlineEdges({{low, low}, {high, high}}, 0);
  return {edges.begin(), edges.end()};
}

}  // namespace kavit
