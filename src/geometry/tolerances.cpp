/*
 * Keeps the two tolerances as shared state, so setting one changes later answers for all callers,
 * and places points along segments axis by axis.
 */
#include "geometry/tolerances.h"

#include <cstdlib>

namespace kavit {

namespace {

coord_t endTolerance = 0, tangentTolerance = 0;

// From a = 10 to b = 0, 12 gives -1 and -2 gives 1; between the ends, and on them, it is 0.
int positionOnAxis(coord_t p, coord_t a, coord_t b) {
  if (a < b) return p < a ? -1 : b < p;
  return a < p ? -1 : p < b;
}

}  // namespace

void setEndTolerance(coord_t tolerance) {
  endTolerance = tolerance;
}

coord_t getEndTolerance() {
  return endTolerance;
}

void setTangentTolerance(coord_t tolerance) {
  tangentTolerance = tolerance;
}

coord_t getTangentTolerance() {
  return tangentTolerance;
}

bool pointsNear(point_t p, point_t q) {
  return std::abs(int64_t{p.x} - q.x) <= endTolerance && std::abs(int64_t{p.y} - q.y) <= endTolerance;
}

int positionAlongSegment(point_t p, point_t a, point_t b) {
  if (endTolerance > 0 && (pointsNear(p, a) || pointsNear(p, b))) return 0;
  // y decides where x does not, as on vertical segments.
  const int byX = positionOnAxis(p.x, a.x, b.x);
  return byX != 0 ? byX : positionOnAxis(p.y, a.y, b.y);
}

}  // namespace kavit
