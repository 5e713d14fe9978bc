/*
 * Finds where two figures meet, as a count of rounded points or as one of the special counts SAME
 * and OVERLAP. Bounded figures are first met as unbounded lines and whole circles, and the
 * crossings are then sifted to those within the figures; where the lines or circles coincide, the
 * ends decide what is shared. intersectEdges and intersectEdgeLine choose the routine by the kind
 * of edge, while intersectEdgeCarriers leaves out the sifting. lineMeetsRect stands apart and
 * answers only whether a segment runs into a box.
 */
#include "geometry/intersect.h"

#include "geometry/nearest_point.h"
#include "geometry/tolerances.h"

namespace kavit {

namespace {

// Candidates in the order in which they were found. Overlap tests start with the ends of both figures.
struct point_list_t {
  int count = 0;
  std::array<point_t, 4> points{};

  void add(point_t p) { points[count++] = p; }

  template <typename predicate_t>
  void keep(predicate_t wanted) {
    int kept = 0;
    for (int i = 0; i < count; ++i)
      if (wanted(points[i])) points[kept++] = points[i];
    count = kept;
  }
};

point_list_t distinctEnds(point_t a1, point_t a2, point_t b1, point_t b2) {
  point_list_t ends;
  for (const point_t p : {a1, a2, b1, b2})
    if (std::find(ends.points.begin(), ends.points.begin() + ends.count, p) ==
        ends.points.begin() + ends.count)
      ends.add(p);
  return ends;
}

// What two figures on one line or circle share, from those of their ends that lie on both.
intersection_t sharedExtent(const point_list_t& ends) {
  // Segments from 0 to 10 and from 10 to 20 share one end, a touch with count 1; with 5 to 20 as
  // the second, 10 and 5 are shared, an OVERLAP. Two long arcs of one circle can have all four
  // ends on both, and then only the first two are reported.
  const int count = ends.count >= 2 ? intersection_t::OVERLAP : ends.count;
  return {count, {ends.points[0], ends.points[1]}};
}

// A negative count runs through no turn of the loop and comes back as no points, so SAME has to be
// dealt with before sifting.
template <typename predicate_t>
intersection_t keepPoints(const intersection_t& found, predicate_t wanted) {
  intersection_t kept;
  for (int i = 0; i < found.count; ++i)
    if (wanted(found.points[i])) kept.points[kept.count++] = found.points[i];
  return kept;
}

intersection_t keepPointsOnSegment(const intersection_t& found, point_t a, point_t b) {
  return keepPoints(found, [&](point_t p) { return positionAlongSegment(p, a, b) == 0; });
}

// The circle of a flat arc can be crossed beyond the usable range. Rounding holds such a point at the border,
// where it no longer lies on the circle.
intersection_t keepPointsOnArc(const intersection_t& found, const arc_t& arc) {
  return keepPoints(found, [&](point_t p) {
    const bool held = std::max(std::abs(p.x), std::abs(p.y)) == MAXCOORD;
    return !held && pointOnArcSpan(p, arc);
  });
}

// The crossings of two circles as offsets from the first centre: right of the line between the centres, then
// left of it.
struct circle_crossings_t {
  int count = 0;
  std::array<real_point_t, 2> offsets{};
};

// Here along runs from c1 towards c2 up to the common chord, and aside is half that chord. Radii
// of 5 with c2 6 to the east give along 3 and square 16, hence (3, -4) and (3, 4). A negative
// square means too far apart or one inside the other; a touch has aside 0. Circles with one centre
// give none, so equal circles must be told apart by the caller.
circle_crossings_t circleCrossings(real_point_t c1, double r1, real_point_t c2, double r2) {
  const double dx = c2.x - c1.x, dy = c2.y - c1.y, gap = std::sqrt(dx * dx + dy * dy);
  if (gap == 0) return {};
  const double along = (r1 * r1 + dx * dx + dy * dy - r2 * r2) / (2 * gap);
  const double square = r1 * r1 - along * along;
  if (square < 0) return {};
  const double aside = std::sqrt(square), ex = dx / gap, ey = dy / gap;
  return {aside != 0 ? 2 : 1,
          {{{along * ex + aside * ey, along * ey - aside * ex},
            {along * ex - aside * ey, along * ey + aside * ex}}}};
}

bool realsEqual(double x, double y) {
  return std::abs(x - y) < 0.0001;
}

bool sameCircle(const real_circle_t& c1, const real_circle_t& c2) {
  return realsEqual(c1.centre.x, c2.centre.x) && realsEqual(c1.centre.y, c2.centre.y) &&
         realsEqual(c1.radius, c2.radius);
}

bool withinRange(const real_circle_t& c) {
  return std::abs(c.centre.x) <= MAXCOORD && std::abs(c.centre.y) <= MAXCOORD && c.radius <= MAXCOORD;
}

real_circle_t roundedCircle(const real_circle_t& c) {
  return {toRealPoint(toCoordPoint(c.centre)), std::trunc(c.radius + 0.5)};
}

// Holds only for arcs on one circle with the same two ends. Turning the same way, they coincide if
// they start together; turning opposite ways, if one starts where the other ends.
bool sameArcExtent(const arc_t& arc1, const arc_t& arc2) {
  return arc1.clockwise == arc2.clockwise ? arc1.start == arc2.start : arc1.start == arc2.end;
}

}  // namespace

// --- Bounded figures ---

intersection_t intersectEdges(const edge_t& e1, const edge_t& e2) {
  if (e1.isLine()) {
    if (e2.isLine()) return intersectSegments(e1.start, e1.end, e2.start, e2.end);
    if (e2.isCircle()) return intersectSegmentCircle(e1.start, e1.end, circleFromSegment(e2));
    return intersectSegmentArc(e1.start, e1.end, arcFromSegment(e2));
  }
  if (e2.isLine()) return intersectEdges(e2, e1);
  if (e1.isCircle()) {
    if (e2.isCircle()) return intersectCircles(circleFromSegment(e1), circleFromSegment(e2));
    return intersectArcCircle(arcFromSegment(e2), circleFromSegment(e1));
  }
  if (e2.isCircle()) return intersectArcCircle(arcFromSegment(e1), circleFromSegment(e2));
  return intersectArcs(arcFromSegment(e1), arcFromSegment(e2));
}

intersection_t intersectSegments(point_t a1, point_t a2, point_t b1, point_t b2) {
  const intersection_t found = intersectLines(a1, a2, b1, b2);
  if (found.count != intersection_t::SAME)
    return keepPointsOnSegment(keepPointsOnSegment(found, a1, a2), b1, b2);

  point_list_t ends = distinctEnds(a1, a2, b1, b2);
  if (ends.count <= 2) return {intersection_t::SAME, {a1, a2}};
  ends.keep([&](point_t p) {
    return positionAlongSegment(p, a1, a2) == 0 && positionAlongSegment(p, b1, b2) == 0;
  });
  return sharedExtent(ends);
}

intersection_t intersectSegmentCircle(point_t a, point_t b, const circle_t& circle) {
  return keepPointsOnSegment(intersectLineCircle(lineEquation(a, b), circle), a, b);
}

intersection_t intersectSegmentArc(point_t a, point_t b, const arc_t& arc) {
  return keepPointsOnSegment(intersectLineArc(lineEquation(a, b), arc), a, b);
}

intersection_t intersectCircles(const circle_t& c1, const circle_t& c2) {
  const auto found = circleCrossings(toRealPoint(c1.centre), c1.radius, toRealPoint(c2.centre), c2.radius);
  if (found.count == 0) return {c1.centre == c2.centre && c1.radius == c2.radius ? intersection_t::SAME : 0};
  intersection_t result{found.count};
  for (int i = 0; i < found.count; ++i) {
    // The offset is rounded before the centre is added, so moving both circles by the same amount
    // moves the points with them.
    const point_t offset = toCoordPoint(found.offsets[i]);
    result.points[i] = {c1.centre.x + offset.x, c1.centre.y + offset.y};
  }
  return result;
}

intersection_t intersectArcCircle(const arc_t& arc, const circle_t& circle) {
  return intersectArcCircleD(arc, realCircle(circle));
}

intersection_t intersectArcCircleD(const arc_t& arc, const real_circle_t& circle) {
  const intersection_t found = intersectCirclesD(arcCircle(arc), circle);
  // The arc lies wholly on the circle, but the circle goes on beyond it, so this is an OVERLAP and
  // not SAME.
  if (found.count == intersection_t::SAME) return {intersection_t::OVERLAP, {arc.start, arc.end}};
  return keepPointsOnArc(found, arc);
}

intersection_t intersectArcs(const arc_t& arc1, const arc_t& arc2) {
  const intersection_t found = intersectCirclesD(arcCircle(arc1), arcCircle(arc2));
  if (found.count != intersection_t::SAME) return keepPointsOnArc(keepPointsOnArc(found, arc1), arc2);

  point_list_t ends = distinctEnds(arc1.start, arc1.end, arc2.start, arc2.end);
  // Arcs with the same two ends either coincide or complete each other to a circle.
  if (ends.count <= 2) return {sameArcExtent(arc1, arc2) ? intersection_t::SAME : 2, {arc1.start, arc1.end}};
  ends.keep([&](point_t p) { return pointOnArcSpan(p, arc1) && pointOnArcSpan(p, arc2); });
  return sharedExtent(ends);
}

// --- A bounded figure and an unbounded line ---

intersection_t intersectEdgeLine(const edge_t& edge, const line_eqn_t& eqn) {
  if (edge.isLine()) return intersectSegmentLine(edge.start, edge.end, eqn);
  if (edge.isCircle()) return intersectLineCircle(eqn, circleFromSegment(edge));
  return intersectLineArc(eqn, arcFromSegment(edge));
}

intersection_t intersectSegmentLine(point_t a, point_t b, const line_eqn_t& eqn) {
  const intersection_t found = intersectLineEquations(eqn, lineEquation(a, b));
  // SAME passes through without points, since the whole segment lies on the line; sifting would
  // turn it into no meeting.
  return found.count == intersection_t::SAME ? found : keepPointsOnSegment(found, a, b);
}

intersection_t intersectLineCircle(const line_eqn_t& eqn, const circle_t& circle) {
  return intersectLineCircleD(eqn, realCircle(circle));
}

intersection_t intersectLineArc(const line_eqn_t& eqn, const arc_t& arc) {
  return keepPointsOnArc(intersectLineCircleD(eqn, arcCircle(arc)), arc);
}

// --- Unbounded lines and whole circles ---

intersection_t intersectEdgeCarriers(const edge_t& e1, const edge_t& e2) {
  const auto carrier = [](const edge_t& edge) {
    return edge.isCircle() ? realCircle(circleFromSegment(edge)) : arcCircle(arcFromSegment(edge));
  };
  if (e1.isLine() && e2.isLine()) return intersectLines(e1.start, e1.end, e2.start, e2.end);
  if (e1.isLine()) return intersectLineCircleD(segmentLineEquation(e1), carrier(e2));
  if (e2.isLine()) return intersectLineCircleD(segmentLineEquation(e2), carrier(e1));
  if (e1.isCircle() && e2.isCircle()) return intersectCircles(circleFromSegment(e1), circleFromSegment(e2));
  return intersectCirclesD(carrier(e1), carrier(e2));
}

intersection_t intersectLines(point_t a1, point_t a2, point_t b1, point_t b2) {
  const int64_t dx1 = int64_t{a2.x} - a1.x, dy1 = int64_t{a2.y} - a1.y;
  const int64_t dx2 = int64_t{b2.x} - b1.x, dy2 = int64_t{b2.y} - b1.y;
  const int64_t det = dy1 * dx2 - dy2 * dx1;
  // Worked out in whole numbers, without a tolerance. The value is 0 for parallel lines and also
  // when a pair is a single point, which has no direction and gives no meeting.
  if (det == 0) {
    const bool sameLine = a1 != a2 && b1 != b2 && crossProduct(a1, a2, b1) == 0;
    return {sameLine ? intersection_t::SAME : 0};
  }
  const double m = static_cast<double>(a2.y) * a1.x - static_cast<double>(a1.y) * a2.x;
  const double o = static_cast<double>(b2.y) * b1.x - static_cast<double>(b1.y) * b2.x;
  // For (0, 0) to (10, 10) and (0, 10) to (10, 0), det is 200, m is 0 and o is -100, which gives
  // (5, 5).
  return {1, {{{toCoord((dx2 * m - dx1 * o) / det), toCoord((dy2 * m - dy1 * o) / det)}}}};
}

intersection_t intersectLineEquations(const line_eqn_t& e1, const line_eqn_t& e2) {
  const double det = e1.a * e2.b - e1.b * e2.a;
  if (std::abs(det) >= 5e-17)
    return {1, {{{toCoord((e1.b * e2.c - e2.b * e1.c) / det), toCoord((e2.a * e1.c - e1.a * e2.c) / det)}}}};
  // One line can come with all three signs turned, according to the direction it was taken in. The
  // coefficients are compared exactly.
  const bool same = e1.a == e2.a && e1.b == e2.b && e1.c == e2.c;
  const bool opposite = e1.a == -e2.a && e1.b == -e2.b && e1.c == -e2.c;
  return {same || opposite ? intersection_t::SAME : 0};
}

intersection_t intersectLineCircleD(const line_eqn_t& eqn, const real_circle_t& circle) {
  const auto [a, b, c] = eqn;
  const auto [cx, cy] = circle.centre;
  // With a and b as a unit normal, the foot is t along it from the centre, and (b, -a) is the
  // direction of the line. For a = 0, b = 1, c = -3, the line y = 3, and radius 5 about (0, 0), t
  // is 3 and half is 4: ahead is (4, 3), behind (-4, 3).
  const double t = -(cx * a) - cy * b - c;  // from the centre to its foot on the line
  if (std::abs(t) - getTangentTolerance() > circle.radius) return {};
  if (std::abs(t) > circle.radius) return {1, {toCoordPoint({cx + a * t + b, cy + b * t - a})}};
  const double half = std::sqrt(std::max(0.0, circle.radius * circle.radius - t * t));
  const point_t ahead{toCoord(cx + a * t + b * half), toCoord(cy + b * t - a * half)};
  const point_t behind{toCoord(cx + a * t - b * half), toCoord(cy + b * t + a * half)};
  return {ahead == behind ? 1 : 2, {ahead, behind}};
}

intersection_t intersectCirclesD(const real_circle_t& c1, const real_circle_t& c2) {
  if (sameCircle(c1, c2)) return {intersection_t::SAME};
  // Rounded circles meet where real ones miss each other by a hair. The circle of a flat arc can be too large
  // to be rounded.
  const bool rounded = withinRange(c1) && withinRange(c2);
  // Both circles are rounded or neither is. Radii of 9.9996 and 10 with centres 20 apart miss each
  // other, but rounded to 10 and 10 they touch in one point.
  const real_circle_t first = rounded ? roundedCircle(c1) : c1, second = rounded ? roundedCircle(c2) : c2;
  const auto found = circleCrossings(first.centre, first.radius, second.centre, second.radius);
  intersection_t result{found.count};
  for (int i = 0; i < found.count; ++i)
    result.points[i] =
        toCoordPoint({first.centre.x + found.offsets[i].x, first.centre.y + found.offsets[i].y});
  return result;
}

// --- Visibility ---

bool lineMeetsRect(point_t p, point_t q, const box_t& box) {
  // One bit for each side the point lies beyond: 1 left, 2 right, 4 below, 8 above, so the region
  // at the lower left corner is 5. An end with 0 is in the box or on its border; a bit common to
  // both ends means that the segment stays beyond that side.
  const auto region = [&box](point_t r) {
    return (r.x < box.ll.x ? 1 : (r.x > box.ur.x ? 2 : 0)) + (r.y < box.ll.y ? 4 : (r.y > box.ur.y ? 8 : 0));
  };
  const int first = region(p), second = region(q);
  if (first == 0 || second == 0) return true;
  if ((first & second) != 0) return false;

  const double dx = static_cast<double>(q.x) - p.x, dy = static_cast<double>(q.y) - p.y;
  const auto crossesUpright = [&](coord_t x) {
    const coord_t y = truncateToCoord(p.y + (x - p.x) * (dy / dx));
    return box.ll.y < y && y < box.ur.y;
  };
  const auto crossesLevel = [&](coord_t y) {
    const coord_t x = truncateToCoord(p.x + (y - p.y) * (dx / dy));
    return box.ll.x < x && x < box.ur.x;
  };
  // A side is tested only when an end lies beyond it, and as the ends share no bit, the other end
  // does not. So dx is not 0 for an upright side, nor dy for a level one. From (-5, 2) to (15, 8)
  // and the box (0, 0) to (10, 10), the left side is crossed at y = 3.5, between 0 and 10.
  return (box.ll.x > std::min(p.x, q.x) && crossesUpright(box.ll.x)) ||
         (box.ur.x < std::max(p.x, q.x) && crossesUpright(box.ur.x)) ||
         (box.ll.y > std::min(p.y, q.y) && crossesLevel(box.ll.y)) ||
         (box.ur.y < std::max(p.y, q.y) && crossesLevel(box.ur.y));
}

}  // namespace kavit
