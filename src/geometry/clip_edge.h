// Cutting an edge at a directed line and sorting the pieces by side. The crosstalk analysis measures with it
// how far two conductors run side by side.
#pragma once

#include <array>

#include "geometry/edge.h"
#include "geometry/types.h"

namespace kavit {

// The pieces of one edge on one side, in the order along the edge.
struct edge_pieces_t {
  std::array<edge_t, 3> edges;
  int count = 0;
  const edge_t* begin() const { return edges.data(); }
  const edge_t* end() const { return edges.data() + count; }
};

struct clipped_edge_t {
  edge_pieces_t left, right;
  bool onLine = false;  // a straight edge that lies on the line: it has no pieces
};

// The line's ends must differ; eqn is its equation.
clipped_edge_t clipEdgeByLine(const edge_t& edge, const line_t& line, const line_eqn_t& eqn);

// On which side an arc whose ends lie on the line bulges: 1 right, -1 left.
int arcSideOfLine(const arc_t& arc, const line_t& line, const line_eqn_t& eqn);

// How far a point on the line lies from the line's start, negative before it. len is the line's length.
double distanceAlongLine(real_point_t p, const line_t& line, double len);

}  // namespace kavit
