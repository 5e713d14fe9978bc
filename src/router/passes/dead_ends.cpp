/*
 * Remembers by fingerprint which groups of a net could not be joined, so that the same long search
 * is not repeated. Keys come from the place of the copper, not from the items, so routing that is
 * put back as it was gives the same key. Each pass begins with startPass(): until then pass number
 * 0 equals that of an empty note, and everything would seem known.
 */
#include "router/passes/dead_ends.h"

#include <algorithm>
#include <climits>

#include "design/connectivity/net_walk.h"

namespace kavit {

namespace {

constexpr int ENOUGH_SEARCHES = 2, ENOUGH_FOR_FEW = 3;
constexpr size_t MOST_ENDS = 1000000;  // of a net that are remembered: it may have thousands of pins

uint64_t mixed(uint64_t value) {
  constexpr uint64_t PRIME = 0x100000001b3;
  value *= PRIME;
  // Products carry upwards only, so the high half is folded into the low one.
  return value ^ value >> 32;
}

// Whatever the order of the items.
uint64_t fingerprint(const group_t& group) {
  uint64_t sum = 0;
  for (const item_t* item = group.root; item; item = nextItemInGroup(*item)) {
    if (item->kind == item_kind_t::connection || item->kind == item_kind_t::junction) continue;
    uint64_t place = 0;
    for (const int32_t value :
         {int32_t{item->layers.low}, item->box.ll.x, item->box.ll.y, item->box.ur.x, item->box.ur.y})
      place = mixed(place ^ static_cast<uint32_t>(value));
    // A sum does not depend on the order of the items, while the values within an item are chained
    // and do.
    sum += place;
  }
  return mixed(sum);
}

}  // namespace

// From whichever end: the net's copper in other groups may be in the way, too.
dead_ends_t::ends_t dead_ends_t::endsOf(const net_t& net) {
  ends_t ends;
  uint64_t source = 0, all = 0;
  for (const group_t* group = net.groups; group; group = group->next) {
    const uint64_t copper = fingerprint(*group);
    all += copper;
    if (group->state == group_state_t::source) source = copper;
    if (group->state == group_state_t::pending) ends.push_back(copper);
  }
  // Sum and exclusive or stay the same when source and end change places: 5 and 9 give 14 and 12
  // either way.
  for (uint64_t& end : ends) end = mixed(mixed(end + source) ^ mixed(end ^ source) ^ all);
  return ends;
}

void dead_ends_t::startPass(bool areFew) {
  ++pass_;
  enough_ = areFew ? ENOUGH_FOR_FEW : ENOUGH_SEARCHES;
}

dead_ends_t::in_vain_t dead_ends_t::leastInVain(const net_t& net, const ends_t& ends) const {
  const auto ofNet = inVain_.find(&net);
  if (ofNet == inVain_.end()) return {};
  in_vain_t least{INT_MAX, INT_MAX};
  for (const uint64_t end : ends) {
    const auto found = ofNet->second.find(end);
    // One end that has no note makes the whole search worth trying.
    if (found == ofNet->second.end()) return {};
    // Ends with 3 and 1 searches give 1, and the pass is the current one only if all failed in it.
    least.searches = std::min(least.searches, found->second.searches);
    least.lastPass = std::min(least.lastPass, found->second.lastPass);
  }
  return least;
}

bool dead_ends_t::areKnown(const net_t& net, const ends_t& ends) const {
  const in_vain_t least = leastInVain(net, ends);
  return least.lastPass == pass_ || least.searches >= enough_;
}

int dead_ends_t::searchesInVain(const net_t& net, const ends_t& ends) const {
  return leastInVain(net, ends).searches;
}

void dead_ends_t::note(const net_t& net, const ends_t& ends, bool foundNone) {
  auto& inVain = inVain_[&net];
  for (const uint64_t end : ends) {
    // A way was found, so the row of failures starts anew.
    if (!foundNone)
      inVain.erase(end);
    else if (inVain.size() < MOST_ENDS)
      inVain[end] = {inVain[end].searches + 1, pass_};
  }
}

}  // namespace kavit
