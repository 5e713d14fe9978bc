/*
 * Keeps the nodes' neighbour lists in step with a record of what is joined, so that a link is
 * stored only where it connects two separate trees. Copper goes in first, then the links that
 * callers add. Because no circle can arise, way() finds the one way there is between two nodes.
 */
#include "design/ratsnest/link_forest.h"

#include <algorithm>

#include "design/ratsnest/cost.h"

namespace kavit {

link_forest_t::link_forest_t(const ratsnest_t& ratsnest)
    : neighbours_(ratsnest.nodes.size()), joined_(ratsnest.size()) {
  std::vector<ratsnest_link_t> routes = ratsnest.routes;
  // Cheapest first: of a circle with costs 3, 4 and 9, link() refuses the 9, whose ends are joined
  // by then.
  std::ranges::stable_sort(routes, {}, [&](ratsnest_link_t route) {
    return minconCost(ratsnest.mode, ratsnest[route.a], ratsnest[route.b]);
  });
  for (const ratsnest_link_t route : routes) link(route.a, route.b);
  // Counted before further links come in; these are appended behind the copper, so routes() can
  // cut the list here.
  for (const std::vector<int>& neighbours : neighbours_) routeCounts_.push_back(neighbours.size());
}

bool link_forest_t::link(int a, int b) {
  if (!joined_.join(a, b)) return false;
  neighbours_[static_cast<size_t>(a)].push_back(b);
  neighbours_[static_cast<size_t>(b)].push_back(a);
  return true;
}

std::vector<int> link_forest_t::way(int from, int to) const {
  // From the far end, so that following the marks gives the way in its order.
  constexpr int UNSEEN = -1;
  std::vector<int> next(neighbours_.size(), UNSEEN);
  // The far end points to itself, which marks it as seen.
  next[static_cast<size_t>(to)] = to;
  std::vector<int> open{to};
  while (!open.empty() && next[static_cast<size_t>(from)] == UNSEEN) {
    const int node = open.back();
    open.pop_back();
    for (const int neighbour : neighbours_[static_cast<size_t>(node)]) {
      if (next[static_cast<size_t>(neighbour)] != UNSEEN) continue;
      next[static_cast<size_t>(neighbour)] = node;
      open.push_back(neighbour);
    }
  }
  if (next[static_cast<size_t>(from)] == UNSEEN) return {};
  std::vector<int> nodes{from};
  while (nodes.back() != to) nodes.push_back(next[static_cast<size_t>(nodes.back())]);
  return nodes;
}

}  // namespace kavit
