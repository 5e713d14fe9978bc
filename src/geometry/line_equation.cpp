/*
 * Builds line equations from real points, tests points and segments for collinearity and turns
 * vectors into angles. The equations built here have (a, b) of length 1 and run in direction (b,
 * -a), so distances can be read straight from them. The collinearity tests deal with vertical and
 * horizontal lines first, so that no infinite or zero slope reaches a division.
 */
#include "geometry/line_equation.h"

#include <numbers>

#include "runtime/failures/failure.h"

namespace kavit {

namespace {

using std::numbers::pi;

line_eqn_t equationOfRealPoints(real_point_t p, real_point_t q, double leastLength) {
  const double length = std::hypot(q.x - p.x, q.y - p.y);
  if (length <= leastLength) return {0, 1, -p.y};
  const double a = (p.y - q.y) / length, b = (q.x - p.x) / length;
  return {a, b, -(a * p.x) - p.y * b};
}

// A single point is collinear with a segment when it lies on the segment's line.
bool pointOnLineOf(point_t p, point_t a, point_t b) {
  if (a.x == b.x) return a.y == b.y || p.x == a.x;
  if (a.y == b.y) return p.y == a.y;
  return pointOnSlopeLine(a, p, lineSlope(a, b));
}

}  // namespace

line_eqn_t lineEquationD(real_point_t p, real_point_t q) {
  return equationOfRealPoints(p, q, 0.5);
}
line_eqn_t lineEquationDD(real_point_t p, real_point_t q) {
  return equationOfRealPoints(p, q, 0);
}

real_point_t projectPoint(real_point_t p, const line_t& line, const line_eqn_t& eqn) {
  require(line.start != line.end);
  if (line.start.x == line.end.x) return {static_cast<double>(line.start.x), p.y};
  if (line.start.y == line.end.y) return {p.x, static_cast<double>(line.start.y)};
  require(eqn.a != 0 || eqn.b != 0);
  return footOnLineD(p, eqn);
}

// The offset is measured along x for steep lines and along y for flat ones, so it never divides by
// a slope below 1. With slope 2, a point at dx 3, dy 6 gives 6 / 2 - 3 = 0.
bool pointOnSlopeLine(point_t through, point_t p, double slope) {
  const double dx = p.x - through.x, dy = p.y - through.y;
  const double offset = std::abs(slope) > 1 ? dy / slope - dx : dx * slope - dy;
  return std::abs(offset) < 0.01;
}

bool segmentsCollinear(point_t a1, point_t a2, point_t b1, point_t b2) {
  if (a1 == a2) return pointOnLineOf(a1, b1, b2);
  if (a1.x == a2.x) return b1.x == a1.x && b2.x == a1.x;
  if (a1.y == a2.y) return b1.y == a1.y && b2.y == a1.y;
  const double slope = lineSlope(a1, a2);
  // Must come before the next check, which would turn a single point away because its x values are
  // equal.
  if (b1 == b2) return pointOnSlopeLine(a1, b1, slope);
  if (b1.x == b2.x || b1.y == b2.y) return false;
  return std::abs(lineSlope(b1, b2) / slope - 1) <= 0.00001 && pointOnSlopeLine(a1, b1, slope);
}

double clampedAcos(double x) {
  if (x > 1) return 0;
  return x >= -1 ? std::acos(x) : pi;  // NaN counts as -1
}

double vectorAngleDegrees(point_t p, point_t q) {
  if (p == q) return 0;
  const double angle = clampedAcos((q.x - p.x) / pointDistanceD(p, q)) * 180 / pi;
  return q.y < p.y ? -angle : angle;
}

double vectorAngleRad(point_t p, real_point_t origin) {
  const double dx = p.x - origin.x, dy = p.y - origin.y;
  if (dx == 0 && dy == 0) return 0;
  if (dx == 0) return dy > 0 ? pi / 2 : 3 * pi / 2;
  if (dy == 0) return dx > 0 ? 0 : pi;
  // The arc cosine covers only half a turn, so points below the origin are mirrored: dx 1, dy -1
  // gives 2 pi - pi / 4 = 7 pi / 4.
  const double angle = clampedAcos(dx / std::hypot(dx, dy));
  return dy > 0 ? angle : 2 * pi - angle;
}

}  // namespace kavit
