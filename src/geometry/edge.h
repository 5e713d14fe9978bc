// Edges with a bulge, and arcs and circles as their working forms: building, measuring, bending, moving and
// reversing them. Used by everything that handles tracks, pads and outlines.
//
// A full circle never becomes an arc_t: ask edge_t::isCircle first and take circleFromSegment.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "geometry/coordinate.h"
#include "geometry/line_equation.h"
#include "geometry/types.h"

namespace kavit {

struct arc_t {
  point_t start, end;
  real_point_t centre;
  bool clockwise = false;
};

struct circle_t {
  point_t centre;
  coord_t radius = 0;
};

struct real_circle_t {
  real_point_t centre;
  double radius = 0;
};

// A segment with its direction in radians, 0 to 2 pi.
struct seg_dir_t {
  point_t start, end;
  double angle = 0, length = 0;
  line_eqn_t eqn;
};

// --- Bulge and arc ---

real_point_t arcCentre(point_t start, point_t end, int16_t blg);
double segmentArcRadius(point_t start, point_t end, int16_t blg);
arc_t arcFromSegment(const edge_t& edge);
edge_t edgeOfArc(const arc_t& arc);  // the way back from arcFromSegment
double arcRecordRadius(const arc_t& arc);
inline real_circle_t arcCircle(const arc_t& arc) {
  return {arc.centre, arcRecordRadius(arc)};
}

int arcSense(const arc_t& arc);        // -1 less than a half circle, 0 a half circle, 1 more
double arcEndAngle(const arc_t& arc);  // degrees swept from start to end, negative when clockwise
int16_t arcBulge(const arc_t& arc);

// Puts the end where the start comes to lie when it turns about the centre, counter-clockwise if positive.
void rotateArcEnd(arc_t& arc, double degrees);
point_t pointAlongArc(const arc_t& arc, double fraction);
inline point_t arcMidpoint(const arc_t& arc) {
  return pointAlongArc(arc, 0.5);
}

// The quadrant of p about an origin, counter-clockwise from 0 in the north-east. East, north, west and south
// open the quadrants 0 to 3.
int quadrantOf(point_t p, real_point_t origin);

// --- Building and taking apart ---

inline edge_t lineSegment(point_t p, point_t q) {
  return {p, q, 0};
}
inline line_t lineFromSegment(const edge_t& edge) {
  return {edge.start, edge.end};
}
inline line_eqn_t segmentLineEquation(const edge_t& edge) {
  return lineEquation(edge.start, edge.end);
}
inline circle_t circleFromSegment(const edge_t& edge) {
  return {segmentMidpoint(edge.start, edge.end), halfChordLength(edge.start, edge.end)};
}
inline real_circle_t realCircle(const circle_t& c) {
  return {toRealPoint(c.centre), static_cast<double>(c.radius)};
}
inline edge_t circleEdge(point_t centre, coord_t radius) {
  return {{centre.x - radius, centre.y}, {centre.x + radius, centre.y}, FULL_CIRCLE};
}
std::optional<circle_t> circleThroughPoints(point_t p1, point_t p2, point_t p3);  // none when collinear

// The box grown by a margin as four edges, counter-clockwise from the lower-left corner.
std::array<edge_t, 4> boxOutlineEdges(const box_t& box, coord_t margin);

inline edge_t reverseEdge(const edge_t& edge) {
  return {edge.end, edge.start, static_cast<int16_t>(-edge.blg)};
}
void reverseEdges(std::span<edge_t> edges);  // the same outline the other way round; circles stay positive
void mirrorEdges(std::span<edge_t> edges);   // in the y axis

// --- Measuring ---

real_point_t edgeCentre(const edge_t& edge);
coord_t edgeRadius(const edge_t& edge);  // 0 for a line
// Direction of travel at the start, as long as the chord of a line or the radius; (0, 0) for a point.
real_point_t edgeStartTangent(const edge_t& edge);
seg_dir_t segmentDirection(point_t p, point_t q);
box_t edgeBoundingBox(point_t start, point_t end, int16_t blg);
inline box_t edgeBoundingBox(const edge_t& edge) {
  return edgeBoundingBox(edge.start, edge.end, edge.blg);
}
double edgesArea(std::span<const edge_t> edges);  // of a closed outline, positive when counter-clockwise

// --- Moving ---

// Lengthens the edge beyond one end; a negative length pulls that end in. Not for full circles.
void lengthenEdge(edge_t& edge, bool atStart, double length);
void lengthenArc(arc_t& arc, bool atStart, double length);
// The edge with one end replaced; an arc bends to it about its old centre.
edge_t setSegmentEnd(const edge_t& edge, bool atStart, point_t p);

// Lines move to the right of their direction for a positive distance, arcs and circles grow.
edge_t offsetEdge(const edge_t& edge, coord_t distance);
line_t offsetSegment(point_t p, point_t q, coord_t distance);

}  // namespace kavit
