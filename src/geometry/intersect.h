// Where edges meet: every pair of line, circle and arc, within their extents or as the unbounded lines and
// circles that carry them. Used by outline building, connectivity and distances.
#pragma once

#include <array>

#include "geometry/edge.h"
#include "geometry/types.h"

namespace kavit {

// Callers rely on the count and on the order of the points.
struct intersection_t {
  static constexpr int SAME = -1;     // same line, circle or extent; bounded figures: ends of the first one
  static constexpr int OVERLAP = -2;  // part of the same line or circle; the points are the overlap's ends

  int count = 0;  // 1 or 2 points, 0 none, or one of the codes above
  std::array<point_t, 2> points{};
};

// --- Bounded figures ---

intersection_t intersectEdges(const edge_t& e1, const edge_t& e2);
intersection_t intersectSegments(point_t a1, point_t a2, point_t b1, point_t b2);
intersection_t intersectSegmentCircle(point_t a, point_t b, const circle_t& circle);
intersection_t intersectSegmentArc(point_t a, point_t b, const arc_t& arc);
intersection_t intersectCircles(const circle_t& c1, const circle_t& c2);
intersection_t intersectArcCircle(const arc_t& arc, const circle_t& circle);
intersection_t intersectArcCircleD(const arc_t& arc, const real_circle_t& circle);
intersection_t intersectArcs(const arc_t& arc1, const arc_t& arc2);

// --- A bounded figure and an unbounded line; SAME comes without points ---

intersection_t intersectEdgeLine(const edge_t& edge, const line_eqn_t& eqn);
intersection_t intersectSegmentLine(point_t a, point_t b, const line_eqn_t& eqn);
intersection_t intersectLineCircle(const line_eqn_t& eqn, const circle_t& circle);
intersection_t intersectLineArc(const line_eqn_t& eqn, const arc_t& arc);

// --- Unbounded lines and whole circles; SAME comes without points ---

intersection_t intersectEdgeCarriers(const edge_t& e1, const edge_t& e2);
intersection_t intersectLines(point_t a1, point_t a2, point_t b1, point_t b2);
intersection_t intersectLineEquations(const line_eqn_t& e1, const line_eqn_t& e2);
intersection_t intersectLineCircleD(const line_eqn_t& eqn, const real_circle_t& circle);
intersection_t intersectCirclesD(const real_circle_t& c1, const real_circle_t& c2);

// Whether a segment is visible in a box. Used to leave out lines that need no drawing.
bool lineMeetsRect(point_t p, point_t q, const box_t& box);

}  // namespace kavit
