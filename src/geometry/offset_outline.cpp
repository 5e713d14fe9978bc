/*
 * Offsets closed outlines and open paths by moving each edge sideways, joining the moved edges at
 * their corners and cutting away the loops that this leaves. A closed outline is first turned
 * clockwise, so that the left of its edges is the outside; an open path is walked there and back
 * with a cap at both ends. The ring takes edges in travel order and must be closed after the last
 * one, because the first edge's start has no joint until then. The finished ring is walked from
 * its leftmost point to drop loops, and collinear edges are merged last.
 */
#include "geometry/offset_outline.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "geometry/corner_angle.h"
#include "geometry/edge.h"
#include "geometry/edge_distance.h"
#include "geometry/intersect.h"
#include "geometry/shape.h"
#include "geometry/tidy_outline.h"

namespace kavit {
namespace {

constexpr double ANGLE_TOLERANCE = 0.01;  // degrees

double normalDegrees(double angle) {  // -180 to 180
  return std::remainder(angle, 360.0);
}

// The direction of travel at one end of an edge.
double edgeEndDirection(const edge_t& edge, bool atStart) {
  if (edge.start == edge.end) return 0;
  if (edge.isLine()) return vectorAngleDegrees(edge.start, edge.end);
  const real_point_t c = edgeCentre(edge);
  const double radius =
      vectorAngleDegrees({truncateToCoord(c.x), truncateToCoord(c.y)}, atStart ? edge.start : edge.end);
  // Travel is at right angles to the radius: a clockwise edge (negative bulge) at radius direction
  // 0 heads for -90.
  return normalDegrees(radius + (edge.blg < 0 ? -90 : 90));
}

// How far the path turns to the right between two edges. Where it turns right back, the bulges tell on which
// side of the first edge the second one runs.
double jointAngle(const edge_t& prev, const edge_t& next) {
  // Heading 0 followed by heading -90 gives 90, a right turn. Near a half turn rounding alone
  // could decide between 180 and -180, which join treats as opposite cases, so the bulges choose
  // the sign.
  const double angle = normalDegrees(edgeEndDirection(prev, false) - edgeEndDirection(next, true));
  if (std::abs(angle) < 180 - ANGLE_TOLERANCE) return angle;
  if ((prev.blg < 0 && next.blg > 0) || (prev.blg > 0 && next.blg < 0)) {
    const edge_t& flatter = edgeRadius(prev) > edgeRadius(next) ? prev : next;
    return flatter.blg < 0 ? 180 : -180;
  }
  return prev.blg < 0 || next.blg < 0 ? -180 : 180;
}

void setEdgeEnd(edge_t& edge, bool atStart, point_t p) {
  edge = setSegmentEnd(edge, atStart, p);
}

// Builds the ring of offset edges one by one, to the left of their direction.
class offset_ring_t {
 public:
  // A corner is rounded on its outside only.
  offset_ring_t(coord_t d, offset_corners_t corners)
      : d_(d), corners_(d > 0 ? corners : offset_corners_t::SQUARE) {}

  void add(const edge_t& edge);
  void addCapped(const edge_t& edge);  // behind a path's end, where it turns back
  void close(const edge_t& first, bool capped);
  outline_t edges() const;

 private:
  // The source tells the direction, which an offset edge can lose when its ends are cut.
  struct slot_t {
    edge_t edge, source;
  };

  edge_t offset(const edge_t& edge) const;
  void settlePending();
  std::optional<edge_t> join(edge_t& prev, edge_t& next, point_t corner, double angle) const;
  std::optional<edge_t> convexJoint(edge_t& prev, edge_t& next, point_t corner, double angle) const;
  std::optional<edge_t> roundJoint(edge_t& prev, edge_t& next, point_t corner) const;
  std::optional<edge_t> mitreJoint(edge_t& prev, edge_t& next, double angle) const;

  // Positive moves edges to the left of their direction, negative to the right.
  coord_t d_;
  offset_corners_t corners_;
  std::vector<slot_t> slots_;
  bool pending_ = false;  // the last edge vanished in its joint; the next joint decides what remains of it
};

std::optional<edge_t> connection(const edge_t& prev, const edge_t& next) {
  if (prev.end == next.start) return std::nullopt;
  return lineSegment(prev.end, next.start);
}

edge_t offset_ring_t::offset(const edge_t& edge) const {
  // Left leads away from the centre of a clockwise arc and towards that of a counter-clockwise
  // one, hence the sign. A counter-clockwise arc of radius 50 with d_ 60 gets distance -60 and
  // would shrink past its centre, so its chord is moved instead.
  const coord_t distance = edge.blg < 0 ? d_ : -d_;
  // An arc that would shrink to nothing gives way to its chord.
  if (edge.isArc() && edgeRadius(edge) <= -distance)
    return offsetEdge(lineSegment(edge.start, edge.end), -d_);
  return offsetEdge(edge, distance);
}

std::optional<edge_t> offset_ring_t::roundJoint(edge_t& prev, edge_t& next, point_t corner) const {
  if (prev.end == next.start) return std::nullopt;
  const arc_t arc{prev.end, next.start, toRealPoint(corner), true};
  // An outside corner turns by at most 180 degrees, so a clockwise sweep beyond 270 means that the
  // two ends have slipped past each other. Then prev simply ends where next starts.
  if (arcEndAngle(arc) >= -270) return edgeOfArc(arc);
  setEdgeEnd(prev, false, next.start);
  return std::nullopt;
}

// Lengthening by d_ is just enough for a right angle: with d_ 10 and a corner at (100, 100), ends
// at (100, 110) and (110, 100) both reach (110, 110). Straight edges that turn further do not
// meet, and a connecting line cuts the corner off.
std::optional<edge_t> offset_ring_t::mitreJoint(edge_t& prev, edge_t& next, double angle) const {
  lengthenEdge(prev, false, d_);
  lengthenEdge(next, true, d_);
  if (const intersection_t met = intersectEdges(prev, next); met.count != 0) {
    setEdgeEnd(prev, false, met.points[0]);
    setEdgeEnd(next, true, met.points[0]);
    return std::nullopt;
  }
  if (angle < 45) {
    const edge_distance_t gap = centreLineDistance(prev, next);
    setEdgeEnd(prev, false, gap.first);
    setEdgeEnd(next, true, gap.second);
  }
  return connection(prev, next);
}

std::optional<edge_t> offset_ring_t::convexJoint(edge_t& prev, edge_t& next, point_t corner,
                                                 double angle) const {
  return corners_ == offset_corners_t::ROUND ? roundJoint(prev, next, corner) : mitreJoint(prev, next, angle);
}

// Changes the ends that meet at a corner; an edge handed back belongs between the two.
std::optional<edge_t> offset_ring_t::join(edge_t& prev, edge_t& next, point_t corner, double angle) const {
  if (angle > ANGLE_TOLERANCE) return convexJoint(prev, next, corner, angle);
  if (angle < -ANGLE_TOLERANCE) {
    const intersection_t met = intersectEdges(prev, next);
    if (met.count == 0) return connection(prev, next);
    // A negative count means that both edges run on the same line or circle; they fall through to
    // the straight joint below.
    if (met.count > 0) {
      const point_t cut =
          met.count == 2 ? nearerPoint(met.points[0], met.points[1], next.start) : met.points[0];
      setEdgeEnd(prev, false, cut);
      setEdgeEnd(next, true, cut);
      return std::nullopt;
    }
  }
  setEdgeEnd(prev, false, next.start);
  return std::nullopt;
}

// An edge that its first joint cut down to a point was stored uncut. Its start now moves to the
// end of the slot before it, which exists because add sets pending_ only behind another edge. This
// must run before the last slot takes part in the next joint.
void offset_ring_t::settlePending() {
  if (!pending_) return;
  pending_ = false;
  edge_t& last = slots_.back().edge;
  setEdgeEnd(last, true, slots_[slots_.size() - 2].edge.end);
  if (last.start == last.end) slots_.pop_back();
}

void offset_ring_t::add(const edge_t& edge) {
  const edge_t moved = offset(edge);
  if (edge.start == edge.end || moved.start == moved.end) return;
  if (slots_.empty()) return slots_.push_back({moved, edge});
  settlePending();
  edge_t next = moved;
  // A reference into slots_: it must not be used after the push_back calls below, which can move
  // the elements.
  slot_t& prev = slots_.back();
  // The angle comes from the source edges, while the joint changes the moved ones.
  const auto between = join(prev.edge, next, edge.start, jointAngle(prev.source, edge));
  if (between) slots_.push_back({*between, *between});
  pending_ = next.start == next.end;
  slots_.push_back({pending_ ? moved : next, edge});
}

// The turn is fixed at 180 because the edge runs back over the one before it. For a path heading
// along +x to (100, 0) with d_ 10, the square cap runs from (110, 10) to (110, -10).
void offset_ring_t::addCapped(const edge_t& edge) {
  edge_t next = offset(edge);
  if (slots_.empty() || next.start == next.end) return;
  settlePending();
  const auto between = convexJoint(slots_.back().edge, next, edge.start, 180);
  if (between) slots_.push_back({*between, *between});
  slots_.push_back({next, edge});
}

void offset_ring_t::close(const edge_t& first, bool capped) {
  if (slots_.size() < 2) return;
  settlePending();
  // settlePending can have removed a slot, so the size is tested again.
  if (slots_.size() < 2) return;
  slot_t &last = slots_.back(), &front = slots_.front();
  const auto between = capped
                           ? convexJoint(last.edge, front.edge, first.start, 180)
                           : join(last.edge, front.edge, first.start, jointAngle(last.source, front.source));
  if (between) slots_.push_back({*between, *between});
}

outline_t offset_ring_t::edges() const {
  outline_t all;
  for (const slot_t& slot : slots_) all.push_back(slot.edge);
  return all;
}

// --- The leftmost point: it always belongs to the outer boundary ---

struct leftmost_t {
  size_t edge = 0;
  std::optional<point_t> insideArc;  // the point, unless it is the edge's start
};

std::optional<point_t> leftmostArcPoint(const edge_t& edge) {
  if (!edge.isArc()) return std::nullopt;
  const arc_t arc = arcFromSegment(edge);
  const point_t west{truncateToCoord(arc.centre.x - arcRecordRadius(arc)), toCoord(arc.centre.y)};
  if (west.x >= edge.start.x) return std::nullopt;
  // Degrees travelled from the start to the west point. A counter-clockwise half circle from the
  // north needs 90 of its 180 and passes it; a clockwise one would need 270 and does not.
  const double fromStart = 180 - vectorAngleRad(edge.start, arc.centre) * 180 / std::numbers::pi;
  const double turn = arc.clockwise ? -fromStart : fromStart;
  if (std::abs(arcEndAngle(arc)) - (turn < 0 ? turn + 360 : turn) <= ANGLE_TOLERANCE) return std::nullopt;
  return west;
}

leftmost_t leftmostEdge(std::span<const edge_t> edges) {
  leftmost_t found;
  coord_t least = MAXCOORD;
  for (size_t i = 0; i < edges.size(); ++i) {
    const std::optional<point_t> inside = leftmostArcPoint(edges[i]);
    const coord_t x = inside ? inside->x : edges[i].start.x;
    // The first of equal points wins. Ends need no test, since in a closed ring each is the start
    // of the next edge.
    if (x >= least) continue;
    least = x;
    found = {i, inside};
  }
  return found;
}

// --- Loops that offsetting leaves at narrow corners ---

// Of two points on an edge the one that it reaches first.
point_t nearerCrossing(const edge_t& edge, point_t p, point_t q) {
  if (edge.isLine()) return pointDistance(edge.start, q) < pointDistance(edge.start, p) ? q : p;
  const auto swept = [&](point_t to) {
    return std::abs(arcEndAngle(arcFromSegment(setSegmentEnd(edge, false, to))));
  };
  return swept(p) < swept(q) ? p : q;
}

// Where an edge of the ring crosses an accepted one other than in the corner that joins them.
std::optional<point_t> loopCrossing(const edge_t& accepted, const edge_t& edge, bool follows, bool closes) {
  const intersection_t met = intersectEdges(accepted, edge);
  // An overlap, -2, counts as two crossings at its ends. A single common point of neighbours is
  // just their joint.
  const int count = std::abs(met.count);
  if (count == 0 || (count == 1 && (follows || closes))) return std::nullopt;
  const auto isJoint = [&](point_t p) {
    constexpr coord_t ROUNDING = 2;
    return (follows && pointDistance(p, edge.start) <= ROUNDING) ||
           (closes && pointDistance(p, edge.end) <= ROUNDING);
  };
  const bool first = !isJoint(met.points[0]), second = count == 2 && !isJoint(met.points[1]);
  if (first && second) return nearerCrossing(accepted, met.points[0], met.points[1]);
  if (first) return met.points[0];
  if (second) return met.points[1];
  return std::nullopt;
}

outline_t startAtLeftmost(const outline_t& ring, const leftmost_t& leftmost) {
  outline_t turned(ring.begin() + leftmost.edge, ring.end());
  turned.insert(turned.end(), ring.begin(), ring.begin() + leftmost.edge);
  if (leftmost.insideArc) {
    // Splits the arc: the part up to the point goes last, and must be copied before the front edge
    // loses it.
    turned.push_back(setSegmentEnd(turned.front(), false, *leftmost.insideArc));
    setEdgeEnd(turned.front(), true, *leftmost.insideArc);
  }
  return turned;
}

outline_t removeOffsetLoops(outline_t ring) {
  removePointEdges(ring);
  if (ring.empty()) return ring;
  const leftmost_t leftmost = leftmostEdge(ring);
  ring = startAtLeftmost(ring, leftmost);

  outline_t accepted;
  for (size_t i = 0; i < ring.size(); ++i) {
    edge_t edge = ring[i];
    // Looks for the earliest accepted edge that this one crosses. What was accepted after it forms
    // the loop and is dropped: if the new edge crosses accepted edge 2, edges 3 and up go, and
    // both crossing edges are cut at the point.
    for (size_t k = 0; k < accepted.size(); ++k) {
      const bool follows = k + 1 == accepted.size(), closes = k == 0 && i + 1 == ring.size();
      const std::optional<point_t> cut = loopCrossing(accepted[k], edge, follows, closes);
      if (!cut) continue;
      setEdgeEnd(accepted[k], false, *cut);
      setEdgeEnd(edge, true, *cut);
      accepted.resize(accepted[k].start == accepted[k].end ? k : k + 1);
      break;
    }
    if (edge.start != edge.end) accepted.push_back(edge);
  }
  // The arc in which the ring was started becomes one again.
  if (leftmost.insideArc && accepted.size() > 1 && accepted.front().isArc() && accepted.back().isArc() &&
      accepted.front().start == *leftmost.insideArc && accepted.back().end == *leftmost.insideArc) {
    setEdgeEnd(accepted.front(), true, accepted.back().start);
    accepted.pop_back();
  }
  return accepted;
}

outline_t finish(const offset_ring_t& ring) {
  outline_t outline = removeOffsetLoops(ring.edges());
  mergeCollinearEdges(outline);
  return outline;
}

bool isClosed(std::span<const edge_t> edges) {
  return edges.front().start == edges.back().end;
}

}  // namespace

// The turn at the leftmost corner has the sense of the whole outline: a wide angle above 180 is a
// right turn, so clockwise. Inside an arc its bulge tells the same. A single edge or an open path
// goes by the first edge's bulge alone.
bool runsClockwise(std::span<const edge_t> edges) {
  if (edges.empty()) return false;
  if (edges.size() == 1 || !isClosed(edges)) return edges.front().blg < 0;
  const auto [i, insideArc] = leftmostEdge(edges);
  if (insideArc) return edges[i].blg < 0;
  const edge_t& previous = edges[i == 0 ? edges.size() - 1 : i - 1];
  const double angle = cornerAngle(previous, edges[i], corner_side_t::RIGHT_TURN_WIDE);
  // An outline that goes straight on or turns back at its leftmost point does not show its sense there.
  return angle == 0 ? edgesOrientation(edges) < 0 : angle > 180;
}

outline_t offsetClosedEdges(std::span<const edge_t> edges, coord_t d, offset_corners_t corners) {
  if (edges.empty()) return {};
  outline_t clockwise(edges.begin(), edges.end());
  if (!runsClockwise(edges)) reverseEdges(clockwise);
  offset_ring_t ring(d, corners);
  for (const edge_t& edge : clockwise) ring.add(edge);
  ring.close(clockwise.front(), false);
  return finish(ring);
}

outline_t offsetOpenPath(std::span<const edge_t> path, coord_t d, offset_corners_t corners) {
  outline_t edges(path.begin(), path.end());
  // The edge handed to addCapped must have a length, or the path's end would get no cap.
  removePointEdges(edges);
  if (edges.empty()) return {};
  offset_ring_t ring(d, corners);
  for (const edge_t& edge : edges) ring.add(edge);
  ring.addCapped(reverseEdge(edges.back()));
  // The last edge is already on its way back, so this starts at the one before it: three edges run
  // 0, 1, 2, then 2, 1, 0.
  for (size_t i = edges.size() - 1; i-- > 0;) ring.add(reverseEdge(edges[i]));
  ring.close(edges.front(), true);
  return finish(ring);
}

outline_t offsetOutline(std::span<const edge_t> edges, coord_t d) {
  if (edges.empty()) return {};
  // A circle is offset only when it stands alone; together with other edges the result is empty.
  if (std::ranges::any_of(edges, &edge_t::isCircle))
    return edges.size() == 1 ? outline_t{offsetEdge(edges[0], d)} : outline_t{};
  // A single edge without length would pass isClosed, so it is handled before that test.
  if (edges.size() == 1 && edges[0].start == edges[0].end) return {circleEdge(edges[0].start, d)};
  return isClosed(edges) ? offsetClosedEdges(edges, d, offset_corners_t::SQUARE)
                         : offsetOpenPath(edges, d, offset_corners_t::SQUARE);
}

}  // namespace kavit
