// The nearest point of an edge to a point, the distance to it, and whether a point lies on an edge. Used by
// snapping, picking, connectivity and all distances between edges.
#pragma once

#include <span>

#include "geometry/edge.h"
#include "geometry/shape.h"
#include "geometry/types.h"

namespace kavit {

// --- Nearest points ---

inline point_t nearestPointOnCircle(point_t p, const circle_t& circle) {
  return pointTowards(circle.centre, p, circle.radius);
}
point_t nearestPointOnSegment(point_t p, point_t a, point_t b);
point_t pointOnCircleTowards(point_t p, const real_circle_t& circle);
point_t nearestPointOnArc(point_t p, const arc_t& arc);
point_t nearestPointOnEdge(point_t p, const edge_t& edge);
// Over all edges of all outlines; the first found wins a tie, and p itself is the answer without edges.
point_t nearestPointOnOutlines(const shape_list_t& outlines, point_t p);

// --- Distances ---

coord_t pointSegmentDistance(point_t p, point_t a, point_t b);
inline coord_t pointCircleDistance(point_t p, const circle_t& circle) {
  return std::abs(pointDistance(p, circle.centre) - circle.radius);
}
coord_t pointCircleDistanceD(point_t p, const real_circle_t& circle);
coord_t pointArcDistance(point_t p, const arc_t& arc);
coord_t pointEdgeDistance(point_t p, const edge_t& edge);

// --- On an edge? ---

bool pointOnSegment(point_t p, point_t a, point_t b);
bool pointOnEdge(point_t p, const edge_t& edge);
// Whether a point of the arc's circle lies on the arc, ends included.
bool pointOnArcSpan(point_t p, const arc_t& arc);

}  // namespace kavit
