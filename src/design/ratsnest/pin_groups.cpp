/*
 * Puts the nodes of a net into groups by sorting them and cutting the sorted list wherever two
 * neighbours differ in branch or order. For nodes that are not pins, joinPinsGroups() first hands
 * on the pin information from node to node, then has the groups made from it.
 */
#include "design/ratsnest/pin_groups.h"

#include <algorithm>
#include <numeric>
#include <string_view>

#include "design/ratsnest/cost.h"
#include "design/records/component.h"
#include "runtime/text/natural_order.h"

namespace kavit {

namespace {

std::string_view orderOf(const ratsnest_node_t& node) {
  // Nodes without pin information read as empty here and in branchOf(), so they compare as equal
  // and share a group.
  return node.pinInfo ? std::string_view(node.pinInfo->order) : std::string_view();
}
std::string_view branchOf(const ratsnest_node_t& node) {
  return node.pinInfo ? std::string_view(node.pinInfo->branch) : std::string_view();
}

int compareGroups(const ratsnest_node_t& a, const ratsnest_node_t& b) {
  if (const int branches = naturalCompare(branchOf(a), branchOf(b)); branches != 0) return branches;
  const std::string_view orderA = orderOf(a), orderB = orderOf(b);
  // Settled before the natural comparison, so that an empty order goes behind all others of its
  // branch.
  if (orderA.empty() != orderB.empty()) return orderA.empty() ? 1 : -1;
  return naturalCompare(orderA, orderB);
}

}  // namespace

void groupPins(ratsnest_t& ratsnest) {
  std::vector<int> nodes(ratsnest.nodes.size());
  std::iota(nodes.begin(), nodes.end(), 0);
  // Stable, so that the nodes of a group keep the order of their places; firstOf() in the ordered
  // net begins with the last of them.
  std::ranges::stable_sort(nodes, [&](int a, int b) { return compareGroups(ratsnest[a], ratsnest[b]) < 0; });

  std::vector<pin_group_t>& groups = ratsnest.groups;
  groups.clear();
  int endOfTrunk = -1;
  const ratsnest_node_t* previous = nullptr;
  for (const int place : nodes) {
    ratsnest_node_t& node = ratsnest[place];
    if (!previous || compareGroups(*previous, node) != 0) {
      const int index = static_cast<int>(groups.size());
      const bool sameBranch = previous && branchOf(*previous) == branchOf(node);
      // Trunk groups 1 and 2 followed by branches A1, A2 and B1 get the parents -1, 0, 1, 2 and 1.
      // Without a trunk every branch begins at -1.
      const int parent = sameBranch ? index - 1 : endOfTrunk;
      if (parent >= 0) groups[static_cast<size_t>(parent)].children.push_back(index);
      groups.push_back({.parent = parent});
      if (branchOf(node).empty()) endOfTrunk = index;
    }
    node.group = static_cast<int>(groups.size()) - 1;
    groups.back().nodes.push_back(place);
    previous = &node;
  }
}

void joinPinsGroups(ratsnest_t& ratsnest) {
  std::vector<bool> isGrouped(ratsnest.nodes.size());
  std::vector<int> loose, grouped;
  for (int i = 0; i < ratsnest.size(); ++i) {
    isGrouped[static_cast<size_t>(i)] = ratsnest[i].pin;
    (ratsnest[i].pin ? grouped : loose).push_back(i);
  }

  // The best link between one node that has its group and one that has not; the latter comes second.
  struct best_link_t {
    int from = -1, to = -1;
    int64_t cost = 0;
  };
  const auto offer = [&](best_link_t& best, int from, int to) {
    const int64_t cost = minconCost(ratsnest.mode, ratsnest[from], ratsnest[to]);
    if (best.to < 0 || minconCompare(ratsnest[from], ratsnest[to], cost, ratsnest[best.from],
                                     ratsnest[best.to], best.cost) < 0)
      best = {from, to, cost};
  };
  // Each round gives one node its group, so the loop ends. Without any pin it does not run at all.
  while (!loose.empty() && !grouped.empty()) {
    best_link_t best;
    for (const ratsnest_link_t route : ratsnest.routes) {
      const bool a = isGrouped[static_cast<size_t>(route.a)], b = isGrouped[static_cast<size_t>(route.b)];
      // Only routes with exactly one grouped end count. A via that copper joins to another via
      // gets its turn once that one is grouped.
      if (a != b) offer(best, a ? route.a : route.b, a ? route.b : route.a);
    }
    // Distance matters only when no copper leads from a grouped node to a loose one.
    if (best.to < 0)
      for (const int to : loose)
        for (const int from : grouped) offer(best, from, to);
    ratsnest[best.to].pinInfo = ratsnest[best.from].pinInfo;
    isGrouped[static_cast<size_t>(best.to)] = true;
    grouped.push_back(best.to);
    std::erase(loose, best.to);
  }
  // Must come last, since the comparison reads the pin information handed on above.
  groupPins(ratsnest);
}

}  // namespace kavit
