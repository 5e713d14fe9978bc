/*
 * Finds the nearest point on lines, circles and arcs, and builds distances and on-edge tests on
 * it. The pattern is the same for segments and arcs: project the point onto the unbounded line or
 * whole circle, keep the projection if it lies within the edge, and fall back to the ends if not.
 * The edge functions pick the figure from the edge's kind.
 */
#include "geometry/nearest_point.h"

namespace kavit {

// --- Nearest points ---

point_t nearestPointOnSegment(point_t p, point_t a, point_t b) {
  const point_t foot = footOnLineThrough(p, a, b);
  // The end nearer to the foot is also the end nearer to p, since both ends share the same
  // distance from p to the line.
  return pointWithinSegment(foot, a, b) ? foot : nearerPoint(a, b, foot);
}

point_t pointOnCircleTowards(point_t p, const real_circle_t& circle) {
  const auto [centre, radius] = circle;
  // Within the coordinate range the centre is rounded and the radius truncated, and a p at the
  // centre gives the point towards +x.
  if (std::abs(centre.x) <= MAXCOORD && std::abs(centre.y) <= MAXCOORD && radius <= MAXCOORD)
    return pointTowards(toCoordPoint(centre), p, std::trunc(radius));
  // The centre of a flat arc can lie beyond the coordinate range, where it must not be rounded.
  const double dx = p.x - centre.x, dy = p.y - centre.y, scale = radius / std::sqrt(dx * dx + dy * dy);
  return toCoordPoint({centre.x + dx * scale, centre.y + dy * scale});
}

point_t nearestPointOnArc(point_t p, const arc_t& arc) {
  const point_t q = pointOnCircleTowards(p, arcCircle(arc));
  return pointOnArcSpan(q, arc) ? q : nearerPoint(arc.start, arc.end, q);
}

point_t nearestPointOnEdge(point_t p, const edge_t& edge) {
  if (edge.isLine()) return nearestPointOnSegment(p, edge.start, edge.end);
  if (edge.isCircle()) return nearestPointOnCircle(p, circleFromSegment(edge));
  return nearestPointOnArc(p, arcFromSegment(edge));
}

point_t nearestPointOnOutlines(const shape_list_t& outlines, point_t p) {
  point_t nearest = p;
  coord_t least = NO_DISTANCE;
  for (const outline_t& outline : outlines) {
    for (const edge_t& edge : outline) {
      const point_t candidate = nearestPointOnEdge(p, edge);
      const coord_t distance = pointDistance(p, candidate);
      if (distance < least) {
        least = distance;
        nearest = candidate;
      }
    }
  }
  return nearest;
}

// --- Distances ---

coord_t pointSegmentDistance(point_t p, point_t a, point_t b) {
  const line_eqn_t eqn = lineEquation(a, b);
  // The rounded foot only decides whether the line's distance applies; the distance itself comes
  // from the equation and is rounded once.
  if (pointWithinSegment(footOnLine(p, eqn), a, b)) return std::abs(lineValue(p, eqn));
  return std::min(pointDistance(p, a), pointDistance(p, b));
}

coord_t pointCircleDistanceD(point_t p, const real_circle_t& circle) {
  const double dx = p.x - circle.centre.x, dy = p.y - circle.centre.y;
  return toCoord(std::abs(std::sqrt(dx * dx + dy * dy) - circle.radius));
}

coord_t pointArcDistance(point_t p, const arc_t& arc) {
  const real_circle_t circle = arcCircle(arc);
  // pointOnArcSpan expects a point of the circle, so p is first moved onto it.
  if (pointOnArcSpan(pointOnCircleTowards(p, circle), arc)) return pointCircleDistanceD(p, circle);
  return std::min(pointDistance(p, arc.start), pointDistance(p, arc.end));
}

coord_t pointEdgeDistance(point_t p, const edge_t& edge) {
  if (edge.isLine()) return pointSegmentDistance(p, edge.start, edge.end);
  if (edge.isCircle()) return pointCircleDistance(p, circleFromSegment(edge));
  return pointArcDistance(p, arcFromSegment(edge));
}

// --- On an edge? ---

bool pointOnSegment(point_t p, point_t a, point_t b) {
  if (a.x == b.x || a.y == b.y) return pointInBox(p, boxOfTwoPoints(a, b));
  // A slanted line seldom passes through whole coordinates, so p counts as on it when its rounded
  // foot is p itself. For (0, 0) to (10, 3) both (5, 1) and (5, 2) do.
  return nearestPointOnSegment(p, a, b) == p;
}

bool pointOnEdge(point_t p, const edge_t& edge) {
  if (p == edge.start || p == edge.end) return true;
  return edge.isLine() ? pointOnSegment(p, edge.start, edge.end) : nearestPointOnEdge(p, edge) == p;
}

// Tests the shorter way between the ends and inverts the answer if the arc takes the longer one.
// With centre (0, 0), start (10, 0) and end (0, 10), the point (7, 7) gives fromStart -70 and
// fromEnd 70, so it is on the short way: on the counter-clockwise arc, but not on the clockwise
// one.
bool pointOnArcSpan(point_t p, const arc_t& arc) {
  if (p == arc.start || p == arc.end) return true;
  // Positive when the second point lies counter-clockwise of the first, seen from the origin.
  const auto turn = [](real_point_t origin, real_point_t first, real_point_t second) {
    return (first.x - origin.x) * (second.y - origin.y) - (first.y - origin.y) * (second.x - origin.x);
  };
  const real_point_t point = toRealPoint(p), start = toRealPoint(arc.start), end = toRealPoint(arc.end);
  const double fromStart = turn(start, arc.centre, point), fromEnd = turn(end, arc.centre, point);
  // The shorter way round is the overlap of the half circles that begin at the two ends.
  const bool shortCounterClockwise = turn(arc.centre, start, end) > 0;
  const bool onShortWay = shortCounterClockwise ? fromStart < 0 && fromEnd > 0 : fromStart > 0 && fromEnd < 0;
  return onShortWay == (shortCounterClockwise != arc.clockwise);
}

}  // namespace kavit
