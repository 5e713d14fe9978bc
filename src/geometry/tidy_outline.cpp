/*
 * Shortens closed outlines in place, with the remaining edges kept in order and still joined end
 * to start.
 */
#include "geometry/tidy_outline.h"

#include <cmath>

#include "geometry/intersect.h"
#include "geometry/line_equation.h"

namespace kavit {

void mergeCollinearEdges(outline_t& edges) {
  // i stays put after a merge, so the lengthened edge is compared with the one that follows. The
  // last edge is left out.
  for (size_t i = 0; i + 2 < edges.size();) {
    edge_t& edge = edges[i];
    const edge_t& next = edges[i + 1];
    if (edge.isLine() && next.isLine() &&
        std::abs(vectorAngleDegrees(edge.start, edge.end) - vectorAngleDegrees(next.start, next.end)) <= 1) {
      edge.end = next.end;
      edges.erase(edges.begin() + i + 1);
    } else {
      ++i;
    }
  }
}

void mergeShortEdges(outline_t& edges, coord_t limit) {
  const auto isShort = [&](const edge_t& edge) {
    return edge.isLine() && std::trunc(pointDistanceD(edge.start, edge.end)) < limit;
  };
  // Starting behind a long edge, no run wraps from the end of the list to its start.
  const size_t n = edges.size();
  size_t first = 0;
  while (first < n && isShort(edges[first])) ++first;
  // Without a long edge there is no corner to build, and the search for the end of a run below
  // would not stop.
  if (first == n) return;

  std::vector<bool> removed(n);
  for (size_t i = 1; i <= n; ++i) {
    size_t run = 0;
    while (isShort(edges[(first + i + run) % n])) ++run;
    edge_t& before = edges[(first + i - 1) % n];
    edge_t& after = edges[(first + i + run) % n];
    // If there is a single long edge, it is both before and after and has no corner with itself.
    if (run >= 2 && &before != &after && before.isLine() && after.isLine()) {
      const intersection_t corner = intersectEdgeCarriers(before, after);
      if (corner.count == 1) {
        before.end = after.start = corner.points[0];
        for (size_t k = 0; k < run; ++k) removed[(first + i + k) % n] = true;
      }
    }
    i += run;
  }
  outline_t kept;
  for (size_t i = 0; i < n; ++i)
    if (!removed[i]) kept.push_back(edges[i]);
  edges = std::move(kept);
}

void removePointEdges(outline_t& edges) {
  // The neighbours already meet in that point, so the outline stays closed.
  std::erase_if(edges, [](const edge_t& edge) { return edge.start == edge.end; });
}

}  // namespace kavit
