// Boxes of a few edges each, so that whoever looks for what is near passes most of a large outline over.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "geometry/point_in_outline.h"
#include "geometry/shape.h"

namespace kavit {

constexpr size_t EDGES_IN_RUN = 16;
using edge_runs_t = std::vector<box_t>;

inline edge_runs_t runsOf(std::span<const edge_t> edges) {
  edge_runs_t runs;
  for (size_t i = 0; i < edges.size(); i += EDGES_IN_RUN)
    runs.push_back(edgesBox(edges.subspan(i, std::min(EDGES_IN_RUN, edges.size() - i))));
  return runs;
}

// An outline with its runs, or without.
struct indexed_outline_t {
  std::span<const edge_t> edges;
  std::span<const box_t> runs = {};

  // In their order. `isAway` is asked about the box of a run.
  template <class IsAway, class Visit>
  void visit(IsAway&& isAway, Visit&& visitEdge) const {
    for (size_t i = 0; i < edges.size(); i += EDGES_IN_RUN)
      if (runs.empty() || !isAway(runs[i / EDGES_IN_RUN]))
        for (const edge_t& edge : edges.subspan(i, std::min(EDGES_IN_RUN, edges.size() - i))) visitEdge(edge);
  }

  bool holds(point_t p) const {
    outline_crossings_t crossings(p);
    visit([p](const box_t& run) { return p.y < run.ll.y || run.ur.y < p.y; },
          [&](const edge_t& edge) { crossings.add(edge); });
    return crossings.inside();
  }
};

}  // namespace kavit
