// Coordinates, points and boxes. They stand here because the board and the windows that show it both speak of
// them, and know nothing else of each other.
#pragma once

#include <cstdint>

namespace kavit {

using coord_t = int32_t;  // on a board one unit is 10 nm

constexpr coord_t MAXCOORD = 1000000000;
constexpr coord_t MINCOORD = -1000000000;

struct point_t {
  coord_t x = 0, y = 0;
  friend bool operator==(const point_t&, const point_t&) = default;
};

struct real_point_t {
  double x = 0, y = 0;
};

// Lower-left and upper-right corner, both inside. The default is the empty box, which any extension replaces.
struct box_t {
  point_t ll{MAXCOORD, MAXCOORD}, ur{MINCOORD, MINCOORD};
  friend bool operator==(const box_t&, const box_t&) = default;
};

constexpr box_t WHOLE_RANGE{{MINCOORD, MINCOORD}, {MAXCOORD, MAXCOORD}};

constexpr bool boxesOverlap(const box_t& a, const box_t& b) {  // touching counts
  return a.ll.x <= b.ur.x && b.ll.x <= a.ur.x && a.ll.y <= b.ur.y && b.ll.y <= a.ur.y;
}
constexpr bool pointInBox(point_t p, const box_t& b) {  // on the border counts
  return b.ll.x <= p.x && p.x <= b.ur.x && b.ll.y <= p.y && p.y <= b.ur.y;
}

}  // namespace kavit
