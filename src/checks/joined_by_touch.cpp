#include "checks/joined_by_touch.h"

#include <unordered_map>

#include "checks/short_cuts.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/records/statistics.h"

namespace kavit {

namespace {

// For each piece of an open net the first one of those that touch each other.
std::unordered_map<const group_t*, const group_t*> groupsByTouch(const design_t& design, const net_t& net) {
  std::unordered_map<const group_t*, const group_t*> firstOf;
  for (const group_t* group = net.groups; group; group = group->next) firstOf[group] = group;
  for (const loose_joint_t& joint : findLooseJoints(design, net)) {
    const group_t *kept = firstOf[joint.routing->group], *gone = firstOf[joint.other->group];
    if (kept == gone) continue;
    for (auto& [group, first] : firstOf)
      if (first == gone) first = kept;
  }
  return firstOf;
}

}  // namespace

size_t countApart(const design_t& design, const net_t& net) {
  if (net.connections.empty()) return 1;
  std::unordered_set<const group_t*> apart;
  for (const auto& [group, first] : groupsByTouch(design, net)) apart.insert(first);
  return apart.size();
}

// The pieces of an open net that join pins by touch.
std::unordered_set<const group_t*> groupsJoinedByTouch(const design_t& design, const net_t& net) {
  std::unordered_map<const group_t*, const group_t*> firstOf = groupsByTouch(design, net);
  std::unordered_map<const group_t*, std::unordered_set<const group_t*>> withPins;
  for (const item_t* item : itemsOf(net))
    if (item->kind == item_kind_t::pad) withPins[firstOf[item->group]].insert(item->group);
  std::unordered_set<const group_t*> joined;
  for (const auto& [group, first] : firstOf)
    if (withPins[first].size() > 1) joined.insert(group);
  return joined;
}

int missingWithoutTouch(const design_t& design, const net_t& net) {
  const int missing = missingConnectionCount(net);
  if (missing == 0) return 0;
  std::unordered_map<const group_t*, const group_t*> firstOf = groupsByTouch(design, net);
  std::unordered_set<const group_t*> apart;
  for (const group_t* group : groupsWithPins(net)) apart.insert(firstOf[group]);
  return static_cast<int>(apart.size()) - 1;
}

}  // namespace kavit
