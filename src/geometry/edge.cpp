/*
 * Converts curved edges between their two forms, the bulge and the arc record, and on that basis
 * measures, bounds and moves them. The bulge is the sweep as a signed part of FULL_CIRCLE,
 * negative when clockwise. Code that alters an arc takes its record from arcFromSegment, moves the
 * ends and lets edgeOfArc derive the bulge afresh from the centre. Ends are whole coordinates
 * while the centre is real, so an end may lie slightly off the circle, and the tests here allow
 * for that.
 */
#include "geometry/edge.h"

#include <numbers>
#include <utility>

namespace kavit {

namespace {

using std::numbers::pi;

bool withinRange(real_point_t p) {
  return std::abs(p.x) <= MAXCOORD && std::abs(p.y) <= MAXCOORD;
}

// Away from the centre for a positive distance. A flat arc's centre can lie beyond the coordinate range,
// where rounding it would turn the direction.
point_t movePointFromCentre(point_t p, real_point_t centre, double distance) {
  const line_eqn_t inwards =
      withinRange(centre) ? lineEquation(p, toCoordPoint(centre)) : lineEquationDD(toRealPoint(p), centre);
  // The equation runs from p towards the centre, so the sign is turned to go outwards.
  return offsetPointAlong(p, inwards, -distance);
}

}  // namespace

// --- Bulge and arc ---

real_point_t arcCentre(point_t start, point_t end, int16_t blg) {
  const double halfX = (end.x - start.x) / 2.0, halfY = (end.y - start.y) / 2.0;
  // The tangent of half the sweep. The centre lies off the middle of the chord by half the chord
  // divided by it, to the left for a short counter-clockwise arc: a quarter from (0, 0) to (10, 0)
  // has t = 1 and its centre at (5, 5).
  const double t = std::tan(blg * pi / FULL_CIRCLE);
  // No bulge means no centre, and the division below would fail; the start stands in for it.
  if (t == 0) return toRealPoint(start);
  return {start.x + (halfX - halfY / t), start.y + (halfY + halfX / t)};
}

double segmentArcRadius(point_t start, point_t end, int16_t blg) {
  return arcRecordRadius({start, end, arcCentre(start, end, blg), blg < 0});
}

arc_t arcFromSegment(const edge_t& edge) {
  return {edge.start, edge.end, arcCentre(edge.start, edge.end, edge.blg), edge.blg < 0};
}

edge_t edgeOfArc(const arc_t& arc) {
  return {arc.start, arc.end, arcBulge(arc)};
}

double arcRecordRadius(const arc_t& arc) {
  const double dx = arc.centre.x - arc.start.x, dy = arc.centre.y - arc.start.y;
  return std::sqrt(dx * dx + dy * dy);
}

// Tells whether the arc is shorter than a half circle (-1), about a half (0) or longer (1).
// arcEndAngle needs this because the angle between the two radii is the same for an arc and for
// the rest of its circle.
int arcSense(const arc_t& arc) {
  const point_t middle = midPoint(arc.start, arc.end);
  const double middleX = middle.x - arc.centre.x, middleY = middle.y - arc.centre.y;
  const double dx = arc.end.x - arc.start.x, dy = arc.start.y - arc.end.y;
  if (std::abs(middleX) <= 1 && std::abs(middleY) <= 1) return 0;
  // Ends that nearly coincide are taken for a very short arc, not for almost a whole turn.
  if (std::abs(dx) <= 1 && std::abs(dy) <= 1) return -1;

  // The larger component of the chord tells on which side of it the centre lies.
  const bool flat = std::abs(dx) > std::abs(dy);
  const double u = flat ? dx : middleX, v = flat ? middleY : dy;
  // From (0, 0) to (10, 0) about (5, 5), u is 10 and v is -5, so the centre is on the left.
  // Counter-clockwise that arc is short, clockwise it is long.
  const bool centreOnRight = (u < 0) == (v <= 0);
  return u != 0 && centreOnRight == arc.clockwise ? -1 : 1;
}

double arcEndAngle(const arc_t& arc) {
  const double startX = arc.start.x - arc.centre.x, startY = arc.start.y - arc.centre.y;
  const double endX = arc.end.x - arc.centre.x, endY = arc.end.y - arc.centre.y;
  // Rounding leaves the end a little off the circle, which must not bend the angle.
  const double cross = startX * endY - startY * endX, dot = startX * endX + startY * endY;
  double angle = std::abs(std::atan2(cross, dot)) * 180 / pi;
  // The angle so far is at most 180, so a sweep of 270 shows as 90 until it is corrected here.
  if (arcSense(arc) == 1) angle = 360 - angle;
  return arc.clockwise ? -angle : angle;
}

int16_t arcBulge(const arc_t& arc) {
  // A very flat arc can round to a bulge of 0, from which arcCentre can no longer find the centre.
  const coord_t bulge = toCoord(arcEndAngle(arc) * FULL_CIRCLE / 360);
  // An arc that all but closes stays an arc: as a full circle its ends would span a tiny one.
  return static_cast<int16_t>(std::clamp(bulge, 1 - FULL_CIRCLE, FULL_CIRCLE - 1));
}

// Lays the end anew by turning the start about the centre, counter-clockwise for positive degrees.
// The old end is not read.
void rotateArcEnd(arc_t& arc, double degrees) {
  const double radians = degrees * pi / 180, c = std::cos(radians), s = std::sin(radians);
  const double dx = arc.start.x - arc.centre.x, dy = arc.start.y - arc.centre.y;
  // The offset is rounded by itself, and not held within the range: a flat arc's centre may lie beyond it.
  arc.end = {truncateToCoord(std::round(c * dx - s * dy) + arc.centre.x),
             truncateToCoord(std::round(c * dy + s * dx) + arc.centre.y)};
  // The sign of the turn decides the sense; a turn of 0 counts as clockwise.
  arc.clockwise = degrees <= 0;
}

point_t pointAlongArc(const arc_t& arc, double fraction) {
  arc_t part = arc;
  // The sweep carries its sign, so fractions from 0 to 1 run from start to end in either sense:
  // half of -90 turns by -45.
  rotateArcEnd(part, fraction * arcEndAngle(arc));
  return part.end;
}

// Quadrants count counter-clockwise from 0, and each owns the axis at which it begins: due east is
// 0, north 1, west 2, south 3. edgeBoundingBox relies on this to find the axes an arc crosses. The
// tolerance keeps a point on an axis from slipping into the quadrant before it when the centre is
// slightly off.
int quadrantOf(point_t p, real_point_t origin) {
  constexpr double TOLERANCE = 0.0001;
  const double dx = p.x - origin.x, dy = p.y - origin.y;
  if (dx > TOLERANCE) return dy >= -TOLERANCE ? 0 : 3;
  if (dy > TOLERANCE) return 1;
  return dy < -TOLERANCE && dx >= -TOLERANCE ? 3 : 2;
}

// --- Building and taking apart ---

std::optional<circle_t> circleThroughPoints(point_t p1, point_t p2, point_t p3) {
  const int64_t cross = crossProduct(p1, p2, p3);
  // Points on one line, or two that coincide, have no single circle, and the divisions below need
  // a nonzero value.
  if (cross == 0) return std::nullopt;
  const auto squaresFromP1 = [p1](point_t p) {
    return static_cast<double>(int64_t{p.x} * p.x - int64_t{p1.x} * p1.x + int64_t{p.y} * p.y -
                               int64_t{p1.y} * p1.y);
  };
  // Solves for the point equally far from all three. For (0, 0), (10, 0) and (0, 10) the cross
  // product is 100, h and k are 0.5, and the centre is (5, 5) with the radius rounded to 7.
  const double h = squaresFromP1(p2) / (2.0 * cross), k = squaresFromP1(p3) / (2.0 * cross);
  const point_t to2 = pointDelta(p1, p2), to3 = pointDelta(p1, p3);
  const point_t centre{toCoord(to3.y * h - to2.y * k), toCoord(to2.x * k - to3.x * h)};
  return circle_t{centre, pointDistance(centre, p1)};
}

std::array<edge_t, 4> boxOutlineEdges(const box_t& box, coord_t margin) {
  const point_t ll{box.ll.x - margin, box.ll.y - margin}, ur{box.ur.x + margin, box.ur.y + margin};
  const point_t lr{ur.x, ll.y}, ul{ll.x, ur.y};
  // Counter-clockwise from the lower left, for which edgesArea is positive.
  return {{{ll, lr}, {lr, ur}, {ur, ul}, {ul, ll}}};
}

void reverseEdges(std::span<edge_t> edges) {
  // Order and edges must both be reversed, or the end of one would no longer meet the start of the
  // next.
  std::reverse(edges.begin(), edges.end());
  for (edge_t& edge : edges) {
    edge = reverseEdge(edge);
    // A whole circle keeps the positive bulge, whatever reverseEdge made of it.
    if (edge.isCircle()) edge.blg = FULL_CIRCLE;
  }
}

void mirrorEdges(std::span<edge_t> edges) {
  for (edge_t& edge : edges) {
    edge.start.x = -edge.start.x;
    edge.end.x = -edge.end.x;
    // Mirroring swaps the sense of an arc. The edges keep their order, so a clockwise outline
    // becomes counter-clockwise.
    edge.blg = static_cast<int16_t>(-edge.blg);
  }
}

// --- Measuring ---

real_point_t edgeCentre(const edge_t& edge) {
  if (edge.isLine()) return toRealPoint(midPoint(edge.start, edge.end));
  if (edge.isCircle()) return toRealPoint(circleFromSegment(edge).centre);
  return arcCentre(edge.start, edge.end, edge.blg);
}

coord_t edgeRadius(const edge_t& edge) {
  if (edge.isLine()) return 0;
  if (edge.isCircle()) return halfChordLength(edge.start, edge.end);
  return toCoord(segmentArcRadius(edge.start, edge.end, edge.blg));
}

real_point_t edgeStartTangent(const edge_t& edge) {
  if (edge.start == edge.end) return {0, 0};
  if (edge.isLine()) return toRealPoint(pointDelta(edge.start, edge.end));
  const real_point_t centre = edgeCentre(edge);
  const double rx = centre.x - edge.start.x, ry = centre.y - edge.start.y;
  // The way to the centre, turned a quarter right for a counter-clockwise edge and left for a
  // clockwise one. Its length is the radius, so callers that want only the direction must divide
  // by it, as cornerAngle does.
  return edge.blg > 0 ? real_point_t{ry, -rx} : real_point_t{-ry, rx};
}

seg_dir_t segmentDirection(point_t p, point_t q) {
  seg_dir_t result{p, q, 0, pointDistanceD(p, q), lineEquation(p, q)};
  // Equal points have no direction and get pi by convention.
  result.angle = p == q ? pi : vectorAngleRad(q, p);
  return result;
}

box_t edgeBoundingBox(point_t start, point_t end, int16_t blg) {
  const edge_t edge{start, end, blg};
  if (edge.isLine()) return boxOfTwoPoints(start, end);
  if (edge.isCircle()) {
    const auto [centre, radius] = circleFromSegment(edge);
    return {{centre.x - radius, centre.y - radius}, {centre.x + radius, centre.y + radius}};
  }
  box_t box = boxOfTwoPoints(start, end);
  if (start == end) return box;

  const arc_t arc = arcFromSegment(edge);
  const double radius = arcRecordRadius(arc);
  const auto [from, to] = arc.clockwise ? std::pair{end, start} : std::pair{start, end};  // counter-clockwise
  const int first = quadrantOf(from, arc.centre), last = quadrantOf(to, arc.centre);
  // How many axes the arc crosses; each adds the circle's extreme point there. From quadrant 3 to
  // 1 it is 2, the east and the north point.
  int entered = (last - first + 4) % 4;
  if (entered == 0) {
    // Within one quadrant the arc is either short or sweeps all the others.
    const bool risesInQuadrant = first == 0 || first == 3;
    if (risesInQuadrant ? from.y >= to.y : to.y >= from.y) entered = 4;
  }
  constexpr int EXTREME_X[] = {1, 0, -1, 0}, EXTREME_Y[] = {0, 1, 0, -1};
  for (int i = 1; i <= entered; ++i) {
    const int quadrant = (first + i) % 4;
    extendBoxByPoint(toCoordPoint({arc.centre.x + radius * EXTREME_X[quadrant],
                                   arc.centre.y + radius * EXTREME_Y[quadrant]}),
                     box);
  }
  return box;
}

double edgesArea(std::span<const edge_t> edges) {
  if (edges.size() == 1 && edges[0].isCircle()) {
    const double radius = edgeRadius(edges[0]);
    return pi * radius * radius;
  }
  double area = 0;
  // A fan of triangles from the first start, signed, so that hollows subtract. The outline must be
  // closed: the last edge leads back to the start and adds no triangle. A square of side 10 gives
  // 50 + 50.
  for (size_t i = 1; i + 1 < edges.size(); ++i)
    area += static_cast<double>(crossProduct(edges[0].start, edges[i - 1].end, edges[i].end)) / 2;
  for (const edge_t& edge : edges) {
    if (!edge.isArc()) continue;
    const auto [centre, radius] = arcCircle(arcFromSegment(edge));
    const double cross = (edge.start.x - centre.x) * (edge.end.y - centre.y) -
                         (edge.start.y - centre.y) * (edge.end.x - centre.x);
    // The sector less its triangle is what lies between chord and arc. A counter-clockwise quarter
    // of radius 10 adds 78.5 - 50 = 28.5, a clockwise one takes that away.
    area += pi * radius * radius * edge.blg / FULL_CIRCLE - cross / 2;
  }
  return area;
}

// --- Moving ---

void lengthenArc(arc_t& arc, bool atStart, double length) {
  const double radius = arcRecordRadius(arc);
  if (radius == 0) return;
  // Length along the arc as degrees: 157 at radius 100 is about 90. A negative length shortens.
  const double added = length * 360 / (radius * 2 * pi);
  const double sweep = arcEndAngle(arc) + (arc.clockwise ? -added : added);
  if (!atStart) {
    rotateArcEnd(arc, sweep);
    return;
  }
  // To move the start, the arc is run from its end with the sweep negated. The sense set by
  // rotateArcEnd stays in this copy.
  arc_t backwards{arc.end, arc.start, arc.centre};
  rotateArcEnd(backwards, -sweep);
  arc.start = backwards.end;
}

void lengthenEdge(edge_t& edge, bool atStart, double length) {
  if (edge.isLine()) {
    point_t& moved = atStart ? edge.start : edge.end;
    // The minus moves the end away from the other one.
    moved = pointTowards(moved, atStart ? edge.end : edge.start, -length);
    return;
  }
  arc_t arc = arcFromSegment(edge);
  lengthenArc(arc, atStart, length);
  edge = edgeOfArc(arc);
}

edge_t setSegmentEnd(const edge_t& edge, bool atStart, point_t p) {
  if (edge.isLine()) return atStart ? edge_t{p, edge.end} : edge_t{edge.start, p};
  // The old centre is kept only to derive the new bulge, so p should lie on the circle; otherwise
  // the resulting edge has a different centre.
  arc_t arc = arcFromSegment(edge);
  (atStart ? arc.start : arc.end) = p;
  return edgeOfArc(arc);
}

edge_t offsetEdge(const edge_t& edge, coord_t distance) {
  if (edge.isLine()) {
    const line_t moved = offsetSegment(edge.start, edge.end, distance);
    return lineSegment(moved.start, moved.end);
  }
  if (edge.isCircle()) {
    const auto [centre, radius] = circleFromSegment(edge);
    // Shrinking past the centre comes out on the other side: radius 10 and distance -15 give 5.
    return circleEdge(centre, std::abs(radius + distance));
  }
  arc_t arc = arcFromSegment(edge);
  // Both ends move along their own radii, so the sweep and the centre stay, but for rounding, as
  // long as the distance does not reach past the centre.
  arc.start = movePointFromCentre(arc.start, arc.centre, distance);
  arc.end = movePointFromCentre(arc.end, arc.centre, distance);
  return edgeOfArc(arc);
}

line_t offsetSegment(point_t p, point_t q, coord_t distance) {
  const line_eqn_t parallel = parallelLine(lineEquation(p, q), distance);
  // The feet of the perpendiculars, so length and direction stay the same but for rounding.
  return {footOnLine(p, parallel), footOnLine(q, parallel)};
}

}  // namespace kavit
