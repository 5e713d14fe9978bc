/*
 * Turns the target nodes that a search reached into path records, and picks the best path among
 * them. For each target the node chain becomes a corridor, the corridor a list of points, and the
 * points become tracks and vias running from target to source. Where a corridor has no way
 * through, a node is barred in the search, so tracing changes the search even when it yields
 * nothing.
 */
#include "router/path/traceback.h"

#include <algorithm>

#include "geometry/coordinate.h"
#include "router/path/find_way.h"
#include "router/path/node_chain.h"
#include "router/path/path_cleanup.h"
#include "router/search/node_store.h"
#include "router/search/search.h"

namespace kavit {

// A loop, as dropping one point can expose another: adding (0, 0) to (0, 0), (10, 0) first drops
// (10, 0) as collinear and then the old (0, 0) as repeated. A point at a change of layer stays,
// since a via needs it.
void appendPathPoint(std::vector<path_point_t>& points, point_t at, int layer) {
  const path_point_t added{at, static_cast<layer_t>(layer)};
  while (!points.empty()) {
    const path_point_t& last = points.back();
    if (last != added) {
      if (points.size() < 2 || last.layer != added.layer) break;
      const path_point_t& before = points[points.size() - 2];
      if (before.layer != last.layer || crossProduct(before.at, last.at, at) != 0) break;
    }
    points.pop_back();
  }
  points.push_back(added);
}

path_length_t pathFromPoints(const std::vector<path_point_t>& points) {
  path_length_t made;
  const auto addTrack = [&](const path_point_t& from, const path_point_t& to) {
    made.path.push_back(path_record_t::trackOf({from.at, to.at}, from.layer));
    made.length += pointDistanceD(from.at, to.at);
    ++made.count;
  };
  // A single point still gives a track, without length, so that the path is not taken for a
  // missing one.
  if (points.size() == 1) addTrack(points.front(), points.front());
  for (size_t i = 1; i < points.size(); ++i) {
    const path_point_t &from = points[i], &to = points[i - 1];
    // The via stands at the point nearer the target, and the track after it runs on the source's
    // side layer. From (0, 0) on layer 1 and (10, 0) on layer 2 come a via at (0, 0) and a track
    // on layer 2.
    if (from.layer != to.layer) {
      made.path.push_back(path_record_t::viaOf(to.at, spanOf(from.layer, to.layer)));
      ++made.count;
    }
    if (from.at != to.at) addTrack(from, to);
  }
  return made;
}

namespace {

struct traced_t {
  path_length_t way;
  bool crosses = false;
  const search_node_t* seed = nullptr;  // null: no way
};

// Where no way leads on: the node on the target's side of that place goes, unless that leaves the seed alone.
void barWay(search_t& search, const std::vector<chain_node_t>& chain, size_t stations, size_t blockedAt) {
  // Turns a station into an index of the chain. With 6 nodes and 8 stations nothing is skipped,
  // and a block at 4 bars node 2. With 5 stations 3 are skipped, and the block at 4 gives 5, the
  // seed, so node 4 goes instead. All of it is unsigned, hence the test before subtracting.
  const size_t last = chain.size() - 1, skipped = chain.size() + 2 - stations;
  const size_t nearer = blockedAt + skipped < 2 ? 0 : blockedAt + skipped - 2;
  const size_t barred = std::min(nearer, last > 0 ? last - 1 : 0);
  barNode(search, *chain[barred].node, *chain[std::min(barred + 1, last)].node);
}

// Tracks that only lead from a pin off the grid onto it: no reason to prefer another way.
int stepsOntoGrid(const search_t& search, const path_t& path) {
  const auto isStep = [&](const path_record_t& record) {
    return record.kind == path_record_t::track &&
           pointDistance(record.edge.start, record.edge.end) < search.design.rules.trackGrid;
  };
  return path.size() > 2 ? isStep(path.front()) + isStep(path.back()) : 0;
}

traced_t traceTarget(search_t& search, const search_node_t& target) {
  const std::vector<chain_node_t> chain = buildNodeChain(search, target);
  if (chain.empty()) return {};
  const corridor_t corridor = makeCorridor(search, chain);
  const found_way_t found = findWay(search, corridor);
  if (found.points.empty()) {
    barWay(search, chain, corridor.size(), found.blockedAt);
    return {};
  }
  search.news.pointsTraced(search, found.points);
  traced_t traced{pathFromPoints(found.points), found.crosses, chain.back().node};
  const bool isDetour = search.delay.hasMinimum();  // and meant to be one
  if (search.design.options.angle != 90 && !isDetour) tidyPathJogs(search, traced.way);
  // Done after tidying, which may change the records. The path keeps its steps; they just do not
  // count in the comparison.
  traced.way.count -= stepsOntoGrid(search, traced.way.path);
  return traced;
}

}  // namespace

bool isBetterPath(const search_t& search, double length, int count, double bestLength, int bestCount) {
  // Three records of length 120 beat four of length 100, except for contour, where the shorter
  // wins. A full tie is not better, so the earlier path stays.
  if (search.design.options.contour) return length != bestLength ? length < bestLength : count < bestCount;
  return count != bestCount ? count < bestCount : length < bestLength;
}

found_route_t traceBestPath(search_t& search, const std::vector<search_node_t*>& reached) {
  found_route_t found;
  found.result = route_result_t::retry;
  double length = 0;
  int count = 0;
  for (const search_node_t* target : reached) {
    traced_t traced = traceTarget(search, *target);
    if (!traced.seed) continue;
    const path_length_t& way = traced.way;
    if (found.source && !isBetterPath(search, way.length, way.count, length, count)) continue;
    // way refers into traced, so both values are read before the path is moved out below.
    length = way.length;
    count = way.count;
    found.result = traced.crosses ? route_result_t::withConflicts : route_result_t::routed;
    found.path = std::move(traced.way.path);
    found.source = traced.seed->origin;
    found.target = target->marker;
  }
  return found;
}

}  // namespace kavit
