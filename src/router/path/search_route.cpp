#include "router/path/search_route.h"

#include <algorithm>
#include <utility>

#include "geometry/edge.h"
#include "router/path/short_link.h"
#include "router/search/node_store.h"
#include "router/search/search.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

constexpr int MOST_SEARCHES = 12;  // for one connection

// Where no track fits through what a search took for a way, the next one looks for another.
found_route_t searchUntilTrackFits(search_t& search, group_t& source, int effortMode) {
  search.news.searchStarts(search);
  two_ended_search_t ends(search, source, effortMode);
  found_route_t found{ends.explore()};
  for (int searches = 1; !reachedTargets(search).empty(); ++searches) {
    const size_t barred = search.store->barred.size();
    found = traceFromSource(search, ends);
    if (!found.path.empty() || search.store->barred.size() == barred || searches == MOST_SEARCHES) break;
    found.result = ends.exploreAgain();
  }
  search.store->barred.clear();
  deleteSearchMarkers(search);
  search.news.searchEnds(search);
  return found;
}

// What stands between two pins may leave no way that is quick enough. A slow one is better than none.
found_route_t findWay(search_t& search, group_t& source, int effortMode) {
  found_route_t found = searchUntilTrackFits(search, source, effortMode);
  if (found.result != route_result_t::exhausted || !search.delay.hasMaximum()) return found;
  const scoped_value_t anyDelay(search.waysMayBeSlow, true);
  return searchUntilTrackFits(search, source, effortMode);
}

}  // namespace

found_route_t traceFromSource(search_t& search, const two_ended_search_t& ends) {
  found_route_t found = traceBestPath(search, reachedTargets(search));
  if (!ends.isTurned()) return found;
  std::ranges::reverse(found.path);
  for (path_record_t& record : found.path) record.edge = reverseEdge(record.edge);
  std::swap(found.source, found.target);
  return found;
}

found_route_t searchRoute(search_t& search, group_t& source, int effortMode) {
  if (auto link = findShortLink(search, source, link_gap_t::none)) return std::move(*link);
  if (auto link = findLinkBesideGrid(search, source)) return std::move(*link);
  const auto orStraight = [&](found_route_t way) {
    auto link = findLinkInsteadOf(search, source, way.path);
    return link ? std::move(*link) : std::move(way);
  };
  found_route_t found = findWay(search, source, effortMode);
  if (!found.path.empty()) return orStraight(std::move(found));
  // Smoothing has a way already, and looks for a better one.
  const bool hasWay = search.design.options.smoothing || search.costs.limitsWays();
  if (found.result == route_result_t::exhausted && !hasWay) {
    // A pin among others may have room for a via that the quicker search passes over.
    const scoped_value_t closely(search.viasFitClosely, true);
    found = findWay(search, source, effortMode);
    if (!found.path.empty()) return orStraight(std::move(found));
  }
  if (auto link = findLongLink(search, source)) return std::move(*link);
  const link_gap_t gap = hasWay ? link_gap_t::tooNarrow : link_gap_t::slanted;
  if (auto link = findShortLink(search, source, gap)) return std::move(*link);
  if (!search.design.options.errors || search.costs.limitsWays()) return found;
  // Routing can only be crossed from free space, and a pin may have none left; or the search was cut short.
  // With all routing out of sight a way is soon found if there can be one; what that crosses has to move.
  const scoped_value_t relaxed(search.relaxedObstacles, true);
  found = findWay(search, source, effortMode);
  if (found.path.empty())
    if (auto link = findShortLink(search, source, gap)) return std::move(*link);
  return found;
}

}  // namespace kavit
