/*
 * Decides from which connected group of a net the next search starts and which groups it may
 * reach, and books the outcome on the net's connections. The group states carry this from call to
 * call: picking makes one group the source and the reachable ones pending, swapping exchanges the
 * two, and noting an attempt finds the source again by its state. Connections are read as leading
 * away from the source, so the net is rerooted there before they are followed. Attempts noted here
 * narrow later picks until the connections are reopened.
 */
#include "router/passes/pending_groups.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/items/board.h"
#include "router/pairs/via_separation.h"
#include "router/router.h"

namespace kavit {

namespace {

// Ties are drawn, by the same sequence in every run.
int routerRandom(router_t& router) {
  // Runs through all 1024 values before it repeats, for instance from 0 to 567 to 490.
  return router.random = (router.random * 101 + 567) % 1024;
}

// Only the first contact of an end counts. Null where there is none or its item is in no group.
group_t* groupAt(const contact_list_t& contacts) {
  const item_t* item = contacts.first();
  return item ? item->group : nullptr;
}

// All groups start idle; then both groups of each open connection that qualifies become pending.
// With terminals given, both pads must be set, and only connections on the way between them
// qualify. A pin order ends the loop at the first one found, so no later connection adds groups.
void markPendingGroups(router_t& router, net_t& net, const terminal_pair_t& terminals) {
  for (group_t* group = net.groups; group; group = group->next) group->state = group_state_t::idle;
  router.pass.pinOrderMarker = nullptr;
  std::vector<item_t*> way;  // other pins may stand between the two
  if (terminals.first) way = routeBetween(router.design, *terminals.first, *terminals.second);
  for (item_t* connection : net.connections) {
    if (!isOpenConnection(*connection)) continue;
    group_t *from = groupAt(connection->start), *to = groupAt(connection->end);
    if (!from || !to) continue;
    if (terminals.first && std::ranges::find(way, connection) == way.end()) continue;
    from->state = to->state = group_state_t::pending;
    if (!net.ordered) continue;
    router.pass.pinOrderMarker = connection;
    return;
  }
}

// Ways can end on a power plane, but not begin there.
bool isPlaneAlone(const group_t& group) {
  for (const item_t* item = group.root; item; item = nextItemInGroup(*item))
    if (item->kind != item_kind_t::power_plane && item->kind != item_kind_t::junction &&
        item->kind != item_kind_t::connection)
      return false;
  return true;
}

group_t* lightestGroup(router_t& router, const net_t& net) {
  group_t* lightest = nullptr;
  std::pair<bool, int32_t> leastWeight;
  int equal = 0;
  // Vias that go through the whole board join most planes anyway, and a search from pins for one that is cut
  // off takes long: once in a run is enough.
  const bool planesNeedWays = router.design.rules.blindVias || router.pass.isFirstRound();
  for (group_t* group = net.groups; group; group = group->next) {
    if (group->state != group_state_t::pending) continue;
    // False sorts before true, so a plane alone comes after the groups that hold more, however
    // light it is: (false, 900) goes before (true, 2).
    const std::pair weight(planesNeedWays && isPlaneAlone(*group), group->weight);
    if (lightest && weight > leastWeight) continue;
    if (!lightest || weight < leastWeight) equal = 0;
    leastWeight = weight;
    // The first of a weight is taken for certain, since any number modulo 1 is 0. The second
    // replaces it when 2 divides the draw, the third when 3 does, which gives equals about the
    // same chance without a list of them.
    if (routerRandom(router) % ++equal == 0) lightest = group;
  }
  return lightest;
}

// The groups that can only be reached through a connection that is fixed or was tried already. The net hangs
// from the source group.
std::unordered_set<const group_t*> cutOffGroups(const net_t& net) {
  // With source A, a tried connection A-B and open ones B-C and A-D, the result is B and C, while
  // D stays a target.
  std::unordered_set<const group_t*> cutOff;
  std::vector<const item_t*> open;
  for (const item_t* connection : net.connections)
    if (!isOpenConnection(*connection)) open.push_back(connection);
  if (open.empty()) return cutOff;

  std::unordered_multimap<const group_t*, const group_t*> below;
  for (const item_t* connection : net.connections)
    below.emplace(groupAt(connection->start), groupAt(connection->end));
  std::vector<const group_t*> reached;
  for (const item_t* connection : open) reached.push_back(groupAt(connection->end));
  while (!reached.empty()) {
    const group_t* group = reached.back();
    reached.pop_back();
    // Skipping groups that are already in the set also ends the walk where connections form a
    // ring.
    if (!group || !cutOff.insert(group).second) continue;
    const auto [from, to] = below.equal_range(group);
    for (auto next = from; next != to; ++next) reached.push_back(next->second);
  }
  return cutOff;
}

}  // namespace

group_t* pickSourceGroup(router_t& router, net_t& net, const terminal_pair_t& terminals) {
  markPendingGroups(router, net, terminals);
  group_t* source = lightestGroup(router, net);
  if (!source) return nullptr;
  source->state = group_state_t::source;
  // Must come before cutOffGroups, which follows connections from start to end.
  rerootAtItem(router.design, *source->root);

  const std::unordered_set<const group_t*> cutOff = cutOffGroups(net);
  bool hasTarget = false;
  for (group_t* group = net.groups; group; group = group->next) {
    if (group->state != group_state_t::pending) continue;
    if (cutOff.contains(group))
      group->state = group_state_t::idle;
    else
      hasTarget = true;
  }
  // Also null when every pending group was cut off; the picked group keeps its source state even
  // then.
  return hasTarget ? source : nullptr;
}

// Gives null unless exactly one group is pending and a way can begin there. The states are
// exchanged as well, because markConnectionAttempt looks for the source by state.
group_t* swapSourceAndTarget(router_t& router, net_t& net) {
  group_t *source = nullptr, *target = nullptr;
  for (group_t* group = net.groups; group; group = group->next) {
    if (group->state == group_state_t::source) source = group;
    if (group->state != group_state_t::pending) continue;
    if (target) return nullptr;
    target = group;
  }
  if (!source || !target || isPlaneAlone(*target)) return nullptr;
  std::swap(source->state, target->state);
  rerootAtItem(router.design, *target->root);
  return target;
}

void markConnectionAttempt(router_t& router, net_t& net, attempt_t attempt) {
  design_t& design = router.design;
  const group_t* source = net.groups;
  while (source && source->state != group_state_t::source) source = source->next;
  if (!source) return;
  rerootAtItem(design, *source->root);
  const auto hangsFromSource = [&](const item_t* connection) {
    return isOpenConnection(*connection) && groupAt(connection->start) == source;
  };
  // A pin order has named its connection already. Otherwise the first open one that hangs from the
  // source stands for the attempt.
  item_t* marker = router.pass.pinOrderMarker;
  if (!marker) {
    const auto first = std::ranges::find_if(net.connections, hangsFromSource);
    if (first == net.connections.end()) return;
    marker = *first;
  }
  setAttempt(*marker, attempt);
  if (attempt == attempt_t::givenUp) setObjectFixState(design, *marker, fix_state_t::held);
  if (net.ordered) return;

  // If A is the source with open connections to B, C and D, an attempt on A-B leaves C and D
  // hanging from B.
  item_t* beyond = marker->end.first();
  // A copy is walked, so that redrawing may change the net's own list.
  const std::vector<item_t*> connections = net.connections;
  for (item_t* connection : connections)
    if (connection != marker && hangsFromSource(connection))
      replaceContactRedrawn(design, *connection, *connection->start.first(), *beyond);
}

void reopenConnections(design_t& design, const net_t& net) {
  for (item_t* connection : net.connections) {
    // Has to be asked before the attempt is reset below. Connections that were not given up keep
    // their fix state.
    if (attemptOf(*connection) == attempt_t::givenUp)
      setObjectFixState(design, *connection, fix_state_t::unfixed);
    setAttempt(*connection, attempt_t::open);
  }
}

}  // namespace kavit
