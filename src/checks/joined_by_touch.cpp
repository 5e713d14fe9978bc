/*
 * Merges the groups of a net that touch without being joined, and answers from that which pins
 * hang together and how many connections are really missing. Everything rests on one map from each
 * group to the first one of its cluster, built anew for each question. Lists of pins with their
 * clusters can be kept and compared later, to see what a change has parted.
 */
#include "checks/joined_by_touch.h"

#include <set>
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
    // Every member of the cluster that goes is relabelled at once, so one lookup is enough. With
    // A, B and C, a joint of A and B gives A, A, C, and one of B and C then gives A, A, A.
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
  // Sets of groups, so several pads in one group count once.
  for (const item_t* item : itemsOf(net))
    if (item->kind == item_kind_t::pad) withPins[firstOf[item->group]].insert(item->group);
  std::unordered_set<const group_t*> joined;
  // Takes every group of such a cluster, also one without pads that merely links two others.
  for (const auto& [group, first] : firstOf)
    if (withPins[first].size() > 1) joined.insert(group);
  return joined;
}

int missingWithoutTouch(const design_t& design, const net_t& net) {
  if (missingConnectionCount(net) == 0) return 0;
  std::unordered_set<const group_t*> apart;
  for (const auto& [pin, piece] : findPinPieces(design, net)) apart.insert(piece);
  // Clusters with pins need one connection less than there are clusters: 3 of them lack 2.
  return static_cast<int>(apart.size()) - 1;
}

pin_pieces_t findPinPieces(const design_t& design, const net_t& net) {
  std::unordered_map<const group_t*, const group_t*> firstOf = groupsByTouch(design, net);
  pin_pieces_t pieces;
  for (const item_t* pin : terminalsOf(net)) pieces.emplace_back(pin, firstOf[pin->group]);
  return pieces;
}

int countParted(const pin_pieces_t& before, const pin_pieces_t& now) {
  const std::unordered_map<const item_t*, const group_t*> pieceOf(now.begin(), now.end());
  std::unordered_set<const group_t*> pieces;
  std::set<std::pair<const group_t*, const group_t*>> parts;
  for (const auto& [pin, piece] : before) {
    pieces.insert(piece);
    const auto found = pieceOf.find(pin);
    parts.emplace(piece, found == pieceOf.end() ? nullptr : found->second);
  }
  // Each further piece that an old piece has fallen into is one missing connection. If pins 1, 2
  // and 3 were in A, and now 1 and 2 are in X and 3 is in Y, there are 2 parts of 1 piece, which
  // gives 1. Pins that are gone share the null piece. The old groups are only compared, never
  // followed, so they need not exist any more.
  return static_cast<int>(parts.size() - pieces.size());
}

}  // namespace kavit
