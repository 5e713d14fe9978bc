// Arithmetic on points and boxes for the display package. World coordinates use nearly all of their 32 bits,
// so sums and products are formed in 64 and then either wrap or stop at the ends of the range.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <limits>
#include <span>

#include "runtime/point.h"

namespace kavit::display {

constexpr coord_t LEAST_COORD = std::numeric_limits<coord_t>::min();
constexpr coord_t GREATEST_COORD = std::numeric_limits<coord_t>::max();

constexpr coord_t clamped(int64_t value) {
  return coord_t(std::clamp<int64_t>(value, LEAST_COORD, GREATEST_COORD));
}
// Towards zero. NaN gives the least coordinate.
constexpr coord_t truncated(double value) {
  if (value >= GREATEST_COORD) return GREATEST_COORD;
  return value > LEAST_COORD ? coord_t(value) : LEAST_COORD;
}
// Halves go away from zero.
constexpr coord_t rounded(double value) {
  return truncated(value < 0 ? value - 0.5 : value + 0.5);
}

constexpr int64_t difference(coord_t a, coord_t b) {
  return int64_t(a) - b;
}
constexpr point_t moved(point_t p, int64_t dx, int64_t dy) {
  return {clamped(p.x + dx), clamped(p.y + dy)};
}
constexpr point_t wrappingSum(point_t p, point_t q) {
  return {coord_t(int64_t(p.x) + q.x), coord_t(int64_t(p.y) + q.y)};
}
inline double distanceBetween(point_t p, point_t q) {
  const double dx = double(difference(q.x, p.x)), dy = double(difference(q.y, p.y));
  return std::sqrt(dx * dx + dy * dy);
}
// No more than one unit apart in x and in y.
inline bool adjacent(point_t p, point_t q) {
  return std::abs(difference(p.x, q.x)) <= 1 && std::abs(difference(p.y, q.y)) <= 1;
}

constexpr int64_t widthOf(const box_t& box) {
  return difference(box.ur.x, box.ll.x);
}
constexpr int64_t heightOf(const box_t& box) {
  return difference(box.ur.y, box.ll.y);
}
constexpr bool isEmpty(const box_t& box) {
  return box.ll.x > box.ur.x || box.ll.y > box.ur.y;
}
constexpr box_t boxBetween(point_t p, point_t q) {
  return {{std::min(p.x, q.x), std::min(p.y, q.y)}, {std::max(p.x, q.x), std::max(p.y, q.y)}};
}
constexpr box_t united(const box_t& a, const box_t& b) {
  return {boxBetween(a.ll, b.ll).ll, boxBetween(a.ur, b.ur).ur};
}
// Empty when the two do not meet.
constexpr box_t intersection(const box_t& a, const box_t& b) {
  return {boxBetween(a.ll, b.ll).ur, boxBetween(a.ur, b.ur).ll};
}
// Of one point or more.
constexpr box_t boxAround(std::span<const point_t> points) {
  box_t box{points.front(), points.front()};
  for (const point_t p : points) box = united(box, {p, p});
  return box;
}
constexpr box_t grown(const box_t& box, int64_t margin) {
  return {moved(box.ll, -margin, -margin), moved(box.ur, margin, margin)};
}
constexpr bool strictlyInside(point_t p, const box_t& box) {
  return box.ll.x < p.x && p.x < box.ur.x && box.ll.y < p.y && p.y < box.ur.y;
}

// The corners of a box, from its lower left one.
using corners_t = std::array<point_t, 4>;
constexpr corners_t anticlockwiseCorners(const box_t& box) {
  return {box.ll, {box.ur.x, box.ll.y}, box.ur, {box.ll.x, box.ur.y}};
}
constexpr corners_t clockwiseCorners(const box_t& box) {
  return {box.ll, {box.ll.x, box.ur.y}, box.ur, {box.ur.x, box.ll.y}};
}

enum class relation_t { partly = -1, outside = 0, inside = 1 };

// Where `box`, grown by `margin`, lies with respect to `area`. Touching counts as meeting.
constexpr relation_t box_relation(const box_t& area, const box_t& box, coord_t margin = 0) {
  const box_t wide = grown(box, margin);
  if (!boxesOverlap(area, wide)) return relation_t::outside;
  return pointInBox(wide.ll, area) && pointInBox(wide.ur, area) ? relation_t::inside : relation_t::partly;
}

}  // namespace kavit::display
