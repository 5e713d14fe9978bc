#include "design/ratsnest/spanning.h"

#include <algorithm>
#include <limits>

#include "design/ratsnest/cost.h"

namespace kavit {

joined_nodes_t::joined_nodes_t(const ratsnest_t& ratsnest) : joined_nodes_t(ratsnest.size()) {
  for (const ratsnest_link_t route : ratsnest.routes) join(route.a, route.b);
}

int joined_nodes_t::representative(int node) const {
  while (at(node) >= 0) node = at(node);
  return node;
}

bool joined_nodes_t::join(int a, int b) {
  a = representative(a);
  b = representative(b);
  if (a == b) return false;
  if (at(a) > at(b)) std::swap(a, b);  // the smaller one goes below: ways up stay short
  at(a) += at(b);
  at(b) = a;
  return true;
}

namespace {

// A node that nothing has reached yet, with the best link to those that are reached.
struct waiting_node_t {
  int node, island;
  int from = -1;
  int64_t rank = std::numeric_limits<int64_t>::max();
};

}  // namespace

std::vector<ratsnest_link_t> spanNodes(const ratsnest_t& ratsnest, const std::vector<int>& nodes, int start,
                                       joined_nodes_t& joined) {
  std::vector<waiting_node_t> waiting;
  std::vector<int> reached;
  const int startIsland = joined.representative(start);
  for (const int node : nodes) {
    const int island = joined.representative(node);
    if (island == startIsland)
      reached.push_back(node);
    else
      waiting.push_back({node, island});
  }
  std::vector<ratsnest_link_t> links;
  if (reached.empty()) return links;

  while (!waiting.empty()) {
    for (const int from : reached) {
      const ratsnest_node_t& near = ratsnest[from];
      for (waiting_node_t& to : waiting) {
        const ratsnest_node_t& far = ratsnest[to.node];
        const int64_t rank = linkRank(near, far, minconCost(ratsnest.mode, near, far));
        if (rank > to.rank) continue;
        if (rank == to.rank && compareEqualRank(near, far, ratsnest[to.from], far) >= 0) continue;
        to.rank = rank;
        to.from = from;
      }
    }
    const auto isBetter = [&](const waiting_node_t& a, const waiting_node_t& b) {
      if (a.rank != b.rank) return a.rank < b.rank;
      return compareEqualRank(ratsnest[a.from], ratsnest[a.node], ratsnest[b.from], ratsnest[b.node]) < 0;
    };
    const waiting_node_t next = *std::ranges::min_element(waiting, isBetter);
    links.push_back({next.from, next.node});
    joined.join(next.from, next.node);

    reached.clear();
    std::erase_if(waiting, [&](const waiting_node_t& node) {
      if (node.island != next.island) return false;
      reached.push_back(node.node);
      return true;
    });
  }
  return links;
}

}  // namespace kavit
