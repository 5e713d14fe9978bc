// Lines, edges and outlines: the cheap values that every room computes with.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "runtime/point.h"

namespace kavit {

constexpr coord_t NO_DISTANCE = MAXCOORD;  // "no distance found" in every least-distance search

struct line_t {
  point_t start, end;
  friend bool operator==(const line_t&, const line_t&) = default;
};

// a x + b y + c = 0 with a^2 + b^2 = 1; positive to the left of the line's direction.
struct line_eqn_t {
  double a = 0, b = 1, c = 0;
};

constexpr int16_t FULL_CIRCLE = 32766;

// A segment with a bulge: 0 is straight, +-FULL_CIRCLE a circle whose two points lie opposite each other,
// anything else an arc that sweeps blg x 360 / 32766 degrees, counter-clockwise when positive.
struct edge_t {
  point_t start, end;
  int16_t blg = 0;
  bool isLine() const { return blg == 0; }
  bool isCircle() const { return blg == FULL_CIRCLE || blg == -FULL_CIRCLE; }
  bool isArc() const { return !isLine() && !isCircle(); }
  friend bool operator==(const edge_t&, const edge_t&) = default;
};

// A closed outline: each edge's end is the next edge's start.
using outline_t = std::vector<edge_t>;

}  // namespace kavit
