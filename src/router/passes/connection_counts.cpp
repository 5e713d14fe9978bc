/*
 * Counts connections over nets for the scores and limits of a run. Most counts add up one figure
 * per net, but the number still to route is found by flooding the net's copper into islands. That
 * flood uses the router marks of the items, which must be clear before it and are cleared again
 * after it.
 */
#include "router/passes/connection_counts.h"

#include <algorithm>
#include <numeric>

#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/records/statistics.h"

namespace kavit {

namespace {

// Whether copper ends here as long as nothing is routed. What was given up is held, but still to be routed.
bool separatesIslands(const design_t& design, const item_t& item) {
  if (item.kind == item_kind_t::connection && attemptOf(item) == attempt_t::givenUp) return true;
  // A connection that is fixed or held, and not given up, leads on like copper, so the islands it
  // joins count as one.
  if (item.kind == item_kind_t::junction || isFixedOrHeld(item)) return false;
  // With rerouting, routing that may go separates as well; without it, routing conducts.
  return design.options.reroute || !isRouting(item.kind);
}

bool isUnfixedRouting(const item_t& item) {
  return isRouting(item.kind) && item.fixState == fix_state_t::unfixed;
}

template <class Count>
int sumOverNets(const std::vector<net_t*>& nets, Count&& count) {
  return std::accumulate(nets.begin(), nets.end(), 0,
                         [&](int sum, const net_t* net) { return sum + count(*net); });
}

}  // namespace

int netConnectionsToRoute(const design_t& design, const net_t& net) {
  const std::vector<item_t*> items = itemsOf(net);
  int islands = 0;
  std::vector<item_t*> open;
  for (item_t* first : items) {
    // A junction between tracks that may go is no island of its own.
    if (first->routerMark || first->kind == item_kind_t::junction || separatesIslands(design, *first))
      continue;
    ++islands;
    first->routerMark = true;
    for (open.push_back(first); !open.empty();) {
      const item_t& item = *open.back();
      open.pop_back();
      forEachContact(item, [&](item_t& other, contact_side_t) {
        if (other.routerMark || separatesIslands(design, other)) return false;
        // Marked when it is pushed, not when it is taken, so that no item gets on the stack twice.
        other.routerMark = true;
        open.push_back(&other);
        return false;
      });
    }
  }
  // The next flood would skip whatever kept its mark.
  for (item_t* item : items) item->routerMark = false;
  // Four islands need 3 joins; a net without any gives 0, not -1.
  return std::max(islands - 1, 0);
}

int countConnectionsToRoute(const design_t& design, const std::vector<net_t*>& nets) {
  return sumOverNets(nets, [&](const net_t& net) { return netConnectionsToRoute(design, net); });
}

int countNetConnections(const std::vector<net_t*>& nets) {
  return sumOverNets(nets, netConnectionCount);
}

int countOpenConnections(const std::vector<net_t*>& nets) {
  // Takes in all connections of the net, also those that are held or given up.
  return sumOverNets(nets, [](const net_t& net) { return static_cast<int>(net.connections.size()); });
}

int countMissingConnections(const std::vector<net_t*>& nets) {
  return sumOverNets(nets, missingConnectionCount);
}

int countSelectedConnections(const std::vector<net_t*>& nets) {
  return sumOverNets(nets, [](const net_t& net) {
    return static_cast<int>(
        std::ranges::count_if(net.connections, [](const item_t* item) { return item->selected; }));
  });
}

int countNetsWithRouting(const std::vector<net_t*>& nets) {
  return sumOverNets(nets, [](const net_t& net) {
    // The bool adds 1 for a net, however many such items it has.
    return std::ranges::any_of(itemsOf(net), [](const item_t* item) { return isUnfixedRouting(*item); });
  });
}

}  // namespace kavit
