// Lines as normalised equations: parallels, perpendiculars, feet, signed distances, sides and directions.
// Used wherever a point is projected, moved along a line or compared with one.
#pragma once

#include "geometry/coordinate.h"
#include "geometry/types.h"

namespace kavit {

// --- Equations ---

// Two equal points give the horizontal line through them.
inline line_eqn_t lineEquation(point_t p, point_t q) {
  const double length = pointDistanceD(p, q);
  if (length == 0) return {0, 1, -static_cast<double>(p.y)};
  const double a = (p.y - q.y) / length, b = (q.x - p.x) / length;
  return {a, b, -(a * p.x) - p.y * b};
}
// Through real points. lineEquationD already takes points up to half a unit apart for one point.
line_eqn_t lineEquationD(real_point_t p, real_point_t q);
line_eqn_t lineEquationDD(real_point_t p, real_point_t q);

inline line_eqn_t perpendicularLineD(const line_eqn_t& eqn, real_point_t p) {
  const double a = -eqn.b, b = eqn.a;
  return {a, b, -(a * p.x) - p.y * b};
}
inline line_eqn_t perpendicularLine(const line_eqn_t& eqn, point_t p) {
  return perpendicularLineD(eqn, toRealPoint(p));
}
// The parallel that lies offset further to the right of the line's direction.
inline line_eqn_t parallelLine(const line_eqn_t& eqn, double offset) {
  return {eqn.a, eqn.b, eqn.c + offset};
}

// --- Points and a line ---

// Signed distance of a point from the line: positive on the right of its direction.
inline double lineSideValue(point_t p, const line_eqn_t& eqn) {
  return -(eqn.a * p.x) - p.y * eqn.b - eqn.c;
}
inline coord_t lineValue(point_t p, const line_eqn_t& eqn) {
  return toCoord(lineSideValue(p, eqn));
}
inline coord_t pointLineDistance(point_t p, point_t a, point_t b) {
  return lineValue(p, lineEquation(a, b));
}

// Foot of the perpendicular from p.
inline real_point_t footOnLineD(real_point_t p, const line_eqn_t& eqn) {
  const line_eqn_t across = perpendicularLineD(eqn, p);
  const double det = eqn.a * across.b - eqn.b * across.a;
  return {(eqn.b * across.c - across.b * eqn.c) / det, (across.a * eqn.c - eqn.a * across.c) / det};
}
inline point_t footOnLine(point_t p, const line_eqn_t& eqn) {
  return toCoordPoint(footOnLineD(toRealPoint(p), eqn));
}
inline point_t footOnLineThrough(point_t p, point_t a, point_t b) {
  return footOnLine(p, lineEquation(a, b));
}

// p moved by a distance in the line's direction, held within the usable range.
inline point_t offsetPointAlong(point_t p, const line_eqn_t& eqn, double distance) {
  return {std::clamp(p.x + toCoord(eqn.b * distance), MINCOORD, MAXCOORD),
          std::clamp(p.y - toCoord(eqn.a * distance), MINCOORD, MAXCOORD)};
}
// The point at a distance from p towards q; away from q when negative, towards +x when p = q.
inline point_t pointTowards(point_t p, point_t q, double distance) {
  return offsetPointAlong(p, lineEquation(p, q), distance);
}

// The unrounded foot of p on a line given by its two different points and their equation.
real_point_t projectPoint(real_point_t p, const line_t& line, const line_eqn_t& eqn);

// 1 when p lies right of the directed line from a to b, -1 left, 0 on it.
inline int sideOfLine(point_t p, point_t a, point_t b) {
  const int64_t v = crossProduct(a, b, p);
  return v < 0 ? 1 : (v > 0 ? -1 : 0);
}

// --- Slopes and collinearity ---

inline double lineSlope(point_t p, point_t q) {  // not for vertical lines
  return static_cast<double>(q.y - p.y) / (q.x - p.x);
}
// Whether p lies within 0.01 of the line with this slope through a point.
bool pointOnSlopeLine(point_t through, point_t p, double slope);
bool segmentsCollinear(point_t a1, point_t a2, point_t b1, point_t b2);

// --- Directions ---

double clampedAcos(double x);
// Direction from p to q in degrees, -180 to 180; 0 when they are equal.
double vectorAngleDegrees(point_t p, point_t q);
// Direction from an origin to a point in radians, 0 to 2 pi; 0 when they are equal.
double vectorAngleRad(point_t p, real_point_t origin);
inline double vectorAngleRad(point_t p, point_t origin) {
  return vectorAngleRad(p, toRealPoint(origin));
}

}  // namespace kavit
