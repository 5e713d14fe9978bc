#include "geometry/clip_edge.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "geometry/intersect.h"
#include "runtime/failures/failure.h"

namespace kavit {
namespace {

void addPiece(clipped_edge_t& clipped, int side, const edge_t& piece) {
  if (piece.start == piece.end) return;
  edge_pieces_t& pieces = side > 0 ? clipped.right : clipped.left;
  pieces.edges[pieces.count++] = piece;
}

void clipSegment(clipped_edge_t& clipped, const edge_t& edge, const line_t& line) {
  const auto [a, b, blg] = edge;
  const int side1 = sideOfLine(a, line.start, line.end), side2 = sideOfLine(b, line.start, line.end);
  if (side1 == 0 && side2 == 0) {
    clipped.onLine = true;
  } else if (side1 * side2 >= 0) {
    addPiece(clipped, side1 + side2, edge);
  } else {
    // By proportion, which also holds for a segment that crosses the line at a very small angle.
    const auto offA = static_cast<double>(crossProduct(line.start, line.end, a));
    const auto offB = static_cast<double>(crossProduct(line.start, line.end, b));
    const double t = offA / (offA - offB);
    const point_t crossing{toCoord(a.x + t * (double(b.x) - a.x)), toCoord(a.y + t * (double(b.y) - a.y))};
    addPiece(clipped, side1, {a, crossing});
    addPiece(clipped, side2, {crossing, b});
  }
}

int pointSideD(real_point_t p, const line_t& line) {
  const auto [s, e] = line;
  const double g = (double(e.x) - s.x) * (p.y - s.y) - (double(e.y) - s.y) * (p.x - s.x);
  return g < -0.5 ? 1 : (g > 0.5 ? -1 : 0);
}

double distanceToLine(real_point_t p, const line_eqn_t& eqn) {
  return std::abs(eqn.a * p.x + eqn.b * p.y + eqn.c);
}

void clipCircle(clipped_edge_t& clipped, const edge_t& edge, const line_t& line, const line_eqn_t& eqn) {
  const circle_t circle = circleFromSegment(edge);
  const real_point_t centre = toRealPoint(circle.centre);
  if (distanceToLine(centre, eqn) < circle.radius - 0.5) {
    const intersection_t cut = intersectLineCircle(eqn, circle);
    if (cut.count == 2) {
      for (const bool clockwise : {true, false}) {
        const arc_t half{cut.points[0], cut.points[1], centre, clockwise};
        addPiece(clipped, arcSideOfLine(half, line, eqn), edgeOfArc(half));
      }
      return;
    }
  }
  addPiece(clipped, pointSideD(centre, line), edge);
}

// The side of a piece of which at least one end lies on the line or that does not meet it.
int arcPieceSide(const arc_t& piece, const line_t& line, const line_eqn_t& eqn) {
  const double atStart = lineSideValue(piece.start, eqn), atEnd = lineSideValue(piece.end, eqn);
  const double further = std::abs(atEnd) > std::abs(atStart) ? atEnd : atStart;
  if (std::abs(further) > 1) return further > 0 ? 1 : -1;
  return arcSideOfLine(piece, line, eqn);
}

// How far the arc has turned from its start when it reaches p, in radians.
double angleFromStart(point_t p, const arc_t& arc) {
  constexpr double WHOLE_TURN = 2 * std::numbers::pi;
  const double start = vectorAngleRad(arc.start, arc.centre), at = vectorAngleRad(p, arc.centre);
  const double turned = arc.clockwise ? start - at : at - start;
  const double angle = turned < 0 ? turned + WHOLE_TURN : turned;
  // Rounding can put a point just before the start. In the gap that the arc leaves, the nearer end counts.
  const double sweep = std::abs(arcEndAngle(arc)) / 360 * WHOLE_TURN;
  return angle > (sweep + WHOLE_TURN) / 2 ? angle - WHOLE_TURN : angle;
}

// The circle of a flat arc can meet the line beyond the usable range. Such a crossing is held at the border
// of the range, where it no longer lies on the circle.
intersection_t crossingsOnArc(const edge_t& edge, const arc_t& arc, const line_eqn_t& eqn) {
  const auto [ll, ur] = edgeBoundingBox(edge);
  const box_t reach{{ll.x - 2, ll.y - 2}, {ur.x + 2, ur.y + 2}};
  const intersection_t met = intersectLineArc(eqn, arc);
  intersection_t cut;
  for (int i = 0; i < met.count; ++i)
    if (pointInBox(met.points[i], reach)) cut.points[cut.count++] = met.points[i];
  return cut;
}

void clipArc(clipped_edge_t& clipped, const edge_t& edge, const line_t& line, const line_eqn_t& eqn) {
  if (edge.start == edge.end) return;
  const arc_t arc = arcFromSegment(edge);
  if (distanceToLine(arc.centre, eqn) >= arcRecordRadius(arc) - 0.5)
    return addPiece(clipped, pointSideD(arc.centre, line), edge);

  intersection_t cut = crossingsOnArc(edge, arc, eqn);
  if (cut.count <= 0) return addPiece(clipped, arcPieceSide(arc, line, eqn), edge);
  if (cut.count == 2 && angleFromStart(cut.points[1], arc) < angleFromStart(cut.points[0], arc))
    std::swap(cut.points[0], cut.points[1]);

  arc_t piece = arc;
  for (int i = 0; i <= cut.count; ++i) {
    piece.end = i < cut.count ? cut.points[i] : arc.end;
    if (piece.start != piece.end) {
      const bool middle = i > 0 && i < cut.count;
      addPiece(clipped, middle ? arcSideOfLine(piece, line, eqn) : arcPieceSide(piece, line, eqn),
               edgeOfArc(piece));
    }
    piece.start = piece.end;
  }
}

}  // namespace

clipped_edge_t clipEdgeByLine(const edge_t& edge, const line_t& line, const line_eqn_t& eqn) {
  clipped_edge_t clipped;
  if (edge.isLine())
    clipSegment(clipped, edge, line);
  else if (edge.isCircle())
    clipCircle(clipped, edge, line, eqn);
  else
    clipArc(clipped, edge, line, eqn);
  return clipped;
}

int arcSideOfLine(const arc_t& arc, const line_t& line, const line_eqn_t& eqn) {
  require(arc.start != arc.end);
  const double len = pointDistanceD(line.start, line.end);
  const double atStart = distanceAlongLine(projectPoint(toRealPoint(arc.start), line, eqn), line, len);
  const double atEnd = distanceAlongLine(projectPoint(toRealPoint(arc.end), line, eqn), line, len);
  return (atEnd >= atStart) == arc.clockwise ? -1 : 1;
}

double distanceAlongLine(real_point_t p, const line_t& line, double len) {
  const auto [start, end] = line;
  require(start != end);
  if (start.x == end.x) {
    require(toCoord(p.x) == start.x);
    return start.y < end.y ? p.y - start.y : start.y - p.y;
  }
  if (start.y == end.y) {
    require(toCoord(p.y) == start.y);
    return start.x < end.x ? p.x - start.x : start.x - p.x;
  }
  const double toStart = std::hypot(p.x - start.x, p.y - start.y);
  const double toEnd = std::hypot(p.x - end.x, p.y - end.y);
  const bool before = toEnd > toStart && toEnd > len;
  // The three distances of points on one line add up.
  require(std::abs(before ? std::abs(len - toEnd) - toStart : std::abs(len - toStart) - toEnd) < 1.0);
  return before ? -toStart : toStart;
}

}  // namespace kavit
