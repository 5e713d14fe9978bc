// Turning and mirroring: pads and shapes of placed components in fixed-point arithmetic, so that a placement
// comes out the same to the unit everywhere; free points and edges by real angles; the side codes of pins.
#pragma once

#include <cstdint>
#include <span>

#include "geometry/types.h"

namespace kavit {

// In units of 1 / 32768.
using fixed15_t = int32_t;
constexpr fixed15_t FIXED_ONE = 32768;

constexpr fixed15_t fxMultiply(fixed15_t a, fixed15_t b) {  // rounded down
  return static_cast<fixed15_t>(int64_t{a} * b >> 15);
}
constexpr fixed15_t fxDivide(fixed15_t a, fixed15_t b) {  // rounded towards 0; 0 when b is 0
  return b == 0 ? 0 : static_cast<fixed15_t>(int64_t{a} * FIXED_ONE / b);
}
// |n| x v rounded down, then given the sign of n.
constexpr int64_t fxScale(int64_t n, fixed15_t v) {
  return n < 0 ? -(-n * v >> 15) : n * v >> 15;
}

// The offset (dx, dy) of a component's part, scaled by num / den, turned counter-clockwise by whole degrees,
// then mirrored in x, seen from the component's origin.
point_t placeOffset(point_t origin, int angle, int16_t num, int16_t den, bool mirror, coord_t dx, coord_t dy);
// The offset that placeOffset maps to p.
point_t unplaceOffset(point_t origin, int angle, int16_t num, int16_t den, bool mirror, point_t p);
// placeOffset of p - origin without scaling. The angle is rounded to whole degrees.
point_t rotatePlacementPoint(point_t p, point_t origin, double angle, bool mirror);

// Exact at right angles.
double sinDegrees(double angle);
double cosDegrees(double angle);

// Counter-clockwise by real degrees, each coordinate rounded half away from zero.
point_t rotatePoint(point_t p, point_t centre, double angle);
void rotateSegments(std::span<edge_t> edges, point_t centre, double angle);
// Mirrored in x about the centre first, if asked, which also reverses the turn.
point_t transformPoint(point_t p, point_t centre, double angle, bool mirror);
outline_t transformEdges(outline_t edges, point_t centre, double angle, bool mirror);

// The line through a point in a direction of so many degrees.
line_eqn_t lineAtAngle(point_t p, double angle);

// One bit for each side of a pin or pad, in the order in which a quarter turn counter-clockwise moves them:
// bit 0 +x, bit 1 +y, bit 2 -x, bit 3 -y. The code is turned to the nearest right angle, then mirrored.
unsigned rotateSideCode(unsigned code, double angle, bool mirror);

}  // namespace kavit
