/*
 * Finds how near two edges come and where. Each routine first asks for an intersection, which
 * gives distance 0, and otherwise lets a few candidate points compete, chosen so that the least
 * distance is among them. centreLineDistance picks the routine by the kinds of the two edges.
 * Where a pair comes in the other order it calls itself with the edges turned round and exchanges
 * the two points of the result.
 */
#include "geometry/edge_distance.h"

#include <tuple>
#include <utility>

#include "geometry/intersect.h"
#include "geometry/nearest_point.h"

namespace kavit {

namespace {

// Keeps the nearest candidate; the first one wins a tie.
struct nearest_pair_t {
  edge_distance_t best;
  void offer(coord_t distance, point_t first, point_t second) {
    if (distance < best.distance) best = {distance, first, second};
  }
};

edge_distance_t meetingAt(point_t p) {
  return {0, p, p};
}

edge_distance_t exchanged(const edge_distance_t& d) {
  return {d.distance, d.second, d.first};
}

// A segment with its equation, which several points are measured against. The results are those of
// pointSegmentDistance and nearestPointOnSegment.
class measured_segment_t {
 public:
  // A level or upright segment is measured by plain coordinate differences and leaves eqn_ unset.
  // Both flags hold when a and b are the same point; the level case then comes first.
  measured_segment_t(point_t a, point_t b) : a_(a), b_(b), level_(a.y == b.y), upright_(a.x == b.x) {
    if (!level_ && !upright_) eqn_ = lineEquation(a, b);
  }

  // Square to the segment where the foot falls within it, otherwise to the nearer end. From (13,
  // 4) to the segment (0, 0) to (10, 0) the foot (13, 0) is outside, the squares are 185 and 25,
  // and the result is 5.
  coord_t distanceTo(point_t p) const {
    if (pointWithinSegment(foot(p), a_, b_)) {
      if (level_) return std::min(std::abs(p.y - a_.y), MAXCOORD);
      if (upright_) return std::min(std::abs(p.x - a_.x), MAXCOORD);
      return std::abs(lineValue(p, eqn_));
    }
    return toCoord(std::sqrt(static_cast<double>(std::min(squaredDistance(p, a_), squaredDistance(p, b_)))));
  }
  point_t nearestTo(point_t p) const {
    const point_t q = foot(p);
    // The ends can be compared from the foot instead of from p: all three lie on one line, so the
    // distance of p from it adds the same to either square.
    return pointWithinSegment(q, a_, b_) ? q : nearerPoint(a_, b_, q);
  }

 private:
  point_t foot(point_t p) const {
    if (level_) return {p.x, a_.y};
    if (upright_) return {a_.x, p.y};
    return footOnLine(p, eqn_);
  }

  point_t a_, b_;
  bool level_, upright_;
  line_eqn_t eqn_;
};

edge_distance_t segmentSegmentDistance(point_t p1, point_t p2, point_t q1, point_t q2) {
  // Segments whose boxes lie apart cannot meet, which spares most pairs the intersection.
  if (boxesOverlap(boxOfTwoPoints(p1, p2), boxOfTwoPoints(q1, q2))) {
    const intersection_t met = intersectSegments(p1, p2, q1, q2);
    if (met.count == 1) return meetingAt(met.points[0]);
    if (met.count < 0) return meetingAt(midPoint(met.points[0], met.points[1]));
  }
  // Segments that do not meet are nearest at an end of one of them, so four measurements are
  // enough. A segment without length gives no intersection and is settled here too.
  const measured_segment_t p(p1, p2), q(q1, q2);
  const coord_t distances[] = {q.distanceTo(p1), q.distanceTo(p2), p.distanceTo(q1), p.distanceTo(q2)};
  const coord_t* least = std::min_element(std::begin(distances), std::end(distances));
  switch (least - distances) {
    case 0:
      return {*least, p1, q.nearestTo(p1)};
    case 1:
      return {*least, p2, q.nearestTo(p2)};
    case 2:
      return {*least, p.nearestTo(q1), q1};
    default:
      return {*least, p.nearestTo(q2), q2};
  }
}

edge_distance_t segmentCircleDistance(point_t p1, point_t p2, const circle_t& circle) {
  const intersection_t met = intersectSegmentCircle(p1, p2, circle);
  if (met.count > 0) return meetingAt(met.points[0]);
  // Without a crossing the segment lies wholly inside or wholly outside, so one end tells which.
  // From inside, the circle is nearest to the end farther from the centre.
  if (pointDistance(p1, circle.centre) <= circle.radius) {
    nearest_pair_t nearest;
    for (const point_t p : {p1, p2})
      nearest.offer(pointCircleDistance(p, circle), p, nearestPointOnCircle(p, circle));
    return nearest.best;
  }
  const point_t p = nearestPointOnSegment(circle.centre, p1, p2), q = nearestPointOnCircle(p, circle);
  return {pointDistance(p, q), p, q};
}

edge_distance_t segmentArcDistance(point_t p1, point_t p2, const arc_t& arc) {
  const intersection_t met = intersectSegmentArc(p1, p2, arc);
  if (met.count > 0) return meetingAt(met.points[0]);
  nearest_pair_t nearest;
  for (const point_t p : {arc.start, arc.end})
    nearest.offer(pointSegmentDistance(p, p1, p2), nearestPointOnSegment(p, p1, p2), p);
  const auto offerToArc = [&](point_t p) {
    nearest.offer(pointArcDistance(p, arc), p, nearestPointOnArc(p, arc));
  };
  offerToArc(p1);
  offerToArc(p2);
  // The ends alone miss an arc that bulges towards the middle of the segment. For the upper half
  // circle of radius 10 about (0, 0) and the segment (-50, 30) to (50, 30), the arc ends are 30
  // away, but the foot (0, 30) only 20.
  const line_eqn_t across = perpendicularLineD(lineEquation(p1, p2), arc.centre);
  const intersection_t foot = intersectSegmentLine(p1, p2, across);
  if (foot.count == 1) offerToArc(foot.points[0]);
  return nearest.best;
}

edge_distance_t circleCircleDistance(const circle_t& c1, const circle_t& c2) {
  const intersection_t met = intersectCircles(c1, c2);
  if (met.count > 0) return meetingAt(met.points[0]);
  nearest_pair_t nearest;
  const auto offer = [&](point_t p) {
    nearest.offer(pointCircleDistance(p, c2), p, nearestPointOnCircle(p, c2));
  };
  const intersection_t facing = intersectLineCircle(lineEquation(c1.centre, c2.centre), c1);
  for (int i = 0; i < facing.count; ++i) offer(facing.points[i]);
  if (facing.count == 0) offer(c1.centre);  // a circle without extent can miss the line by a rounding error
  return nearest.best;
}

edge_distance_t arcCircleDistance(const arc_t& arc, const circle_t& circle) {
  const intersection_t met = intersectArcCircle(arc, circle);
  if (met.count > 0) return meetingAt(met.points[0]);
  if (met.count < 0) return meetingAt(arcMidpoint(arc));
  nearest_pair_t nearest;
  const auto offer = [&](point_t p) {
    nearest.offer(pointCircleDistance(p, circle), p, nearestPointOnCircle(p, circle));
  };
  // This point serves an arc outside the circle. Inside it, the point farthest from the centre
  // counts, which is an end or a crossing with the line through both centres.
  offer(nearestPointOnArc(circle.centre, arc));
  offer(arc.start);
  offer(arc.end);
  const intersection_t facing = intersectLineArc(lineEquationDD(arc.centre, toRealPoint(circle.centre)), arc);
  for (int i = 0; i < facing.count; ++i) offer(facing.points[i]);
  return nearest.best;
}

edge_distance_t arcArcDistance(const arc_t& arc1, const arc_t& arc2) {
  const intersection_t met = intersectArcs(arc1, arc2);
  if (met.count == intersection_t::SAME) return meetingAt(arcMidpoint(arc1));
  if (met.count != 0) return meetingAt(met.points[0]);
  nearest_pair_t nearest;
  const auto offerOfFirst = [&](point_t p) {
    nearest.offer(pointArcDistance(p, arc2), p, nearestPointOnArc(p, arc2));
  };
  offerOfFirst(arc1.start);
  offerOfFirst(arc1.end);
  // Measured from arc2, so the point found on arc1 goes first to keep the order of the result.
  for (const point_t p : {arc2.start, arc2.end})
    nearest.offer(pointArcDistance(p, arc1), nearestPointOnArc(p, arc1), p);
  const intersection_t facing = intersectLineArc(lineEquationDD(arc1.centre, arc2.centre), arc1);
  for (int i = 0; i < facing.count; ++i) offerOfFirst(facing.points[i]);
  return nearest.best;
}

}  // namespace

edge_distance_t centreLineDistance(const edge_t& e1, const edge_t& e2) {
  if (e1.isLine()) {
    if (e2.isLine()) return segmentSegmentDistance(e1.start, e1.end, e2.start, e2.end);
    if (e2.isCircle()) return segmentCircleDistance(e1.start, e1.end, circleFromSegment(e2));
    return segmentArcDistance(e1.start, e1.end, arcFromSegment(e2));
  }
  if (e2.isLine()) return exchanged(centreLineDistance(e2, e1));
  if (e1.isCircle() && !e2.isCircle()) return exchanged(centreLineDistance(e2, e1));
  if (e2.isCircle() && !e1.isCircle()) return arcCircleDistance(arcFromSegment(e1), circleFromSegment(e2));
  // Points on curves are rounded: what is clear of another item must be so also seen from there.
  if (std::tie(e2.start.x, e2.start.y, e2.end.x, e2.end.y, e2.blg) <
      std::tie(e1.start.x, e1.start.y, e1.end.x, e1.end.y, e1.blg))
    return exchanged(centreLineDistance(e2, e1));
  // The comparison above is strict, so a turned pair is not turned again. For two circles or two
  // arcs, either order of the arguments thus gives the same distance.
  if (e1.isCircle()) return circleCircleDistance(circleFromSegment(e1), circleFromSegment(e2));
  return arcArcDistance(arcFromSegment(e1), arcFromSegment(e2));
}

}  // namespace kavit
