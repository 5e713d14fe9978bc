#include "router/pairs/route_loops.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <span>

#include "geometry/edge.h"
#include "geometry/intersect.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

std::optional<point_t> crossing(const route_segment_t& a, const route_segment_t& b) {
  if (a.layer != b.layer || a.edge.start == a.edge.end || b.edge.start == b.edge.end) return std::nullopt;
  const intersection_t meeting = intersectEdges(a.edge, b.edge);
  return meeting.count == 1 ? std::optional(meeting.points[0]) : std::nullopt;
}

bool cutFirstLoop(route_segments_t& segments, size_t first, coord_t farthest) {
  // Neighbours always meet.
  for (size_t last = first + 2; last < segments.size(); ++last) {
    const std::optional<point_t> point = crossing(segments[first], segments[last]);
    if (!point) continue;
    const std::span loop(segments.begin() + static_cast<ptrdiff_t>(first) + 1,
                         segments.begin() + static_cast<ptrdiff_t>(last));
    if (std::ranges::any_of(loop, [&](const route_segment_t& segment) {
          return pointDistance(segment.edge.end, *point) > farthest;
        }))
      continue;
    segments[first].edge = cutWay(segments[first].edge, false, *point);
    segments[last].edge = cutWay(segments[last].edge, true, *point);
    segments.erase(segments.begin() + static_cast<ptrdiff_t>(first) + 1,
                   segments.begin() + static_cast<ptrdiff_t>(last));
    return true;
  }
  return false;
}

}  // namespace

edge_t cutWay(const edge_t& edge, bool atStart, point_t at) {
  const edge_t cut = setSegmentEnd(edge, atStart, at);
  const bool wentRound = std::abs(cut.blg) - std::abs(edge.blg) > FULL_CIRCLE / 2;
  return wentRound ? lineSegment(cut.start, cut.end) : cut;
}

void removeRouteLoops(route_segments_t& segments, coord_t farthest) {
  for (size_t first = 0; first < segments.size(); ++first)
    while (cutFirstLoop(segments, first, farthest))
      if (checkInterrupt()) return;
}

}  // namespace kavit
