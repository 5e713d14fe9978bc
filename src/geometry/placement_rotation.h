// Turning and mirroring: pads and shapes of placed components in fixed-point arithmetic, so that a placement
// comes out the same to the unit everywhere; free points and edges by real angles; the side codes of pins.
#pragma once

#include <cstdint>
#include <span>

#include "geometry/types.h"

namespace kavit {

// whole + fraction / 32768 with 0 <= fraction < 32768: -0.25 is {-1, 24576}.
struct fixed15_t {
  int16_t whole = 0;
  uint16_t fraction = 0;
  friend bool operator==(const fixed15_t&, const fixed15_t&) = default;
};
fixed15_t fxNegate(fixed15_t a);
fixed15_t fxAdd(fixed15_t a, fixed15_t b);
fixed15_t fxSubtract(fixed15_t a, fixed15_t b);
fixed15_t fxMultiply(fixed15_t a, fixed15_t b);
fixed15_t fxDivide(fixed15_t a, fixed15_t b);  // 0 when b is 0
// |n| x v rounded down, then given the sign of n.
int32_t fxScale(int32_t n, fixed15_t v);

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

// The line through p with this direction angle.
line_eqn_t lineAtAngle(point_t p, double angle);

// One bit for each side of a pin or pad, in the order in which a quarter turn counter-clockwise moves them:
// bit 0 +x, bit 1 +y, bit 2 -x, bit 3 -y. The code is turned to the nearest right angle, then mirrored.
unsigned rotateSideCode(unsigned code, double angle, bool mirror);

}  // namespace kavit
