// Rounding, boxes, points and distances between points: the arithmetic under everything that computes with
// coordinates. All of it is called in the innermost loops, so it stays inline and allocates nothing.
#pragma once

#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "geometry/types.h"

namespace kavit {

// --- Rounding: the one way in which a real result becomes a coordinate again ---

// Halves round away from zero; the result always lies within the usable range. NaN gives MINCOORD.
inline coord_t toCoord(double x) {
  if (x > MAXCOORD - 0.5) return MAXCOORD;
  if (!(x >= MINCOORD + 0.5)) return MINCOORD;
  return static_cast<coord_t>(x > 0 ? x + 0.5 : x - 0.5);
}
inline point_t toCoordPoint(real_point_t p) {
  return {toCoord(p.x), toCoord(p.y)};
}
inline real_point_t toRealPoint(point_t p) {
  return {static_cast<double>(p.x), static_cast<double>(p.y)};
}

// Truncates towards zero, within the usable range.
inline coord_t truncateToCoord(double x) {
  if (x >= MAXCOORD) return MAXCOORD;
  return x > MINCOORD ? static_cast<coord_t>(x) : MINCOORD;
}

// --- Boxes ---

inline void extendBoxByPoint(point_t p, box_t& box) {
  box.ll = {std::min(box.ll.x, p.x), std::min(box.ll.y, p.y)};
  box.ur = {std::max(box.ur.x, p.x), std::max(box.ur.y, p.y)};
}
inline void extendBoxByBox(const box_t& other, box_t& box) {
  box.ll = {std::min(box.ll.x, other.ll.x), std::min(box.ll.y, other.ll.y)};
  box.ur = {std::max(box.ur.x, other.ur.x), std::max(box.ur.y, other.ur.y)};
}
inline box_t boxOfTwoPoints(point_t p, point_t q) {
  return {{std::min(p.x, q.x), std::min(p.y, q.y)}, {std::max(p.x, q.x), std::max(p.y, q.y)}};
}
constexpr bool isEmptyBox(const box_t& box) {
  return box.ll.x > box.ur.x || box.ll.y > box.ur.y;
}
constexpr box_t grownBox(const box_t& box, coord_t by) {
  return {{box.ll.x - by, box.ll.y - by}, {box.ur.x + by, box.ur.y + by}};
}
constexpr box_t boxAround(point_t p, coord_t half) {
  return {{p.x - half, p.y - half}, {p.x + half, p.y + half}};
}
// Empty when they are apart.
constexpr box_t boxOverlap(const box_t& a, const box_t& b) {
  return {{std::max(a.ll.x, b.ll.x), std::max(a.ll.y, b.ll.y)},
          {std::min(a.ur.x, b.ur.x), std::min(a.ur.y, b.ur.y)}};
}
// Touching does not count.
constexpr bool boxesOverlapStrictly(const box_t& a, const box_t& b) {
  return a.ll.x < b.ur.x && b.ll.x < a.ur.x && a.ll.y < b.ur.y && b.ll.y < a.ur.y;
}
constexpr point_t clampedPoint(point_t p, const box_t& box) {
  return {std::max(box.ll.x, std::min(p.x, box.ur.x)), std::max(box.ll.y, std::min(p.y, box.ur.y))};
}
// For each axis what both share, or else the end of `box` that lies nearest to the other one.
constexpr box_t clampBoxInto(const box_t& box, const box_t& other) {
  return {clampedPoint(other.ll, box), clampedPoint(other.ur, box)};
}
constexpr bool boxContains(const box_t& outer, const box_t& inner) {
  return outer.ll.x <= inner.ll.x && outer.ll.y <= inner.ll.y && inner.ur.x <= outer.ur.x &&
         inner.ur.y <= outer.ur.y;
}
inline bool boxStrictlyInside(const box_t& inner, const box_t& outer) {
  return outer.ll.x < inner.ll.x && outer.ll.y < inner.ll.y && inner.ur.x < outer.ur.x &&
         inner.ur.y < outer.ur.y;
}

// --- Points ---

inline point_t pointDelta(point_t from, point_t to) {
  return {to.x - from.x, to.y - from.y};
}

// The two midpoint rules differ by one unit when a sum is odd and negative; each caller keeps its own.
inline point_t midPoint(point_t p, point_t q) {
  return {(p.x + q.x) / 2, (p.y + q.y) / 2};
}
inline point_t segmentMidpoint(point_t p, point_t q) {
  return {p.x + (q.x - p.x) / 2, p.y + (q.y - p.y) / 2};
}
inline point_t boxCentre(const box_t& box) {
  return midPoint(box.ll, box.ur);
}

// The cross product of p - origin and q - origin, exact: positive when q lies counter-clockwise of p.
inline int64_t crossProduct(point_t origin, point_t p, point_t q) {
  return (int64_t{p.x} - origin.x) * (int64_t{q.y} - origin.y) -
         (int64_t{p.y} - origin.y) * (int64_t{q.x} - origin.x);
}

// Where 45-degree lines through the two points meet: of the two such corners the one nearer to q.
inline point_t diagonalCorner(point_t p, point_t q) {
  const int64_t sum = (int64_t{q.x} + q.y - p.x - p.y) / 2;
  const int64_t difference = (int64_t{q.y} + p.x - q.x - p.y) / 2;
  if (std::abs(sum) < std::abs(difference))
    return {static_cast<coord_t>(q.x - sum), static_cast<coord_t>(q.y - sum)};
  return {static_cast<coord_t>(q.x + difference), static_cast<coord_t>(q.y - difference)};
}

// The corner of an L from p to q that starts with the longer leg, with the vertical one on a tie.
inline point_t orthogonalCorner(point_t p, point_t q) {
  return std::abs(q.y - p.y) < std::abs(q.x - p.x) ? point_t{q.x, p.y} : point_t{p.x, q.y};
}

// --- Distances ---

inline int64_t squaredDistance(point_t p, point_t q) {
  const int64_t dx = int64_t{q.x} - p.x, dy = int64_t{q.y} - p.y;
  return dx * dx + dy * dy;
}
inline double pointDistanceD(point_t p, point_t q) {
  return std::sqrt(static_cast<double>(squaredDistance(p, q)));
}
inline coord_t pointDistance(point_t p, point_t q) {
  return toCoord(pointDistanceD(p, q));
}
inline coord_t halfChordLength(point_t p, point_t q) {
  return pointDistance(p, q) / 2;
}

// q wins a tie.
inline point_t nearerPoint(point_t p, point_t q, point_t reference) {
  return pointDistance(p, reference) < pointDistance(q, reference) ? p : q;
}

// Whether p lies within the segment's extent on both axes.
inline bool pointWithinSegment(point_t p, point_t a, point_t b) {
  return pointInBox(p, boxOfTwoPoints(a, b));
}

}  // namespace kavit
