/*
 * Finds the clean routing that has to stay because a conflict that cannot be removed bridges the
 * same pins. A quick check first looks for such a lasting conflict, and without one nothing is
 * searched. Otherwise the net becomes a graph of touching items; clean ways between terminals are
 * traced in it, and the copper beside them is flooded to see where it leads past them over a
 * lasting conflict. Of those stretches, the movable items are returned.
 */
#include "router/passes/clean_ways.h"

#include <algorithm>
#include <iterator>
#include <unordered_map>
#include <vector>

#include "checks/copper_ways.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/records/statistics.h"
#include "router/passes/rip_up.h"

namespace kavit {

namespace {

using items_t = std::unordered_set<const item_t*>;
using item_list_t = std::vector<const item_t*>;

// Keeps references to both sets, so they must outlive it.
class clean_ways_t {
 public:
  clean_ways_t(const design_t& design, const net_t& net, const items_t& conflicts, const items_t& movable)
      : terminals_(terminalsOf(net)), conflicts_(conflicts), movable_(movable) {
    for (const item_t* item : itemsOf(net))
      forEachContact(*item, [&](const item_t& next, contact_side_t) {
        if (next.kind != item_kind_t::connection) beside_[item].push_back(&next);
        return false;
      });
    // Copper can also close a ring by mere touch; these links are entered in both directions, like
    // contacts.
    for (const short_cut_t& ring : copper_ways_t(design, net).ringsByTouch()) {
      beside_[ring.from.item].push_back(ring.to.item);
      beside_[ring.to.item].push_back(ring.from.item);
    }
  }

  items_t find() {
    items_t seen, found;
    for (const item_t* terminal : terminals_) {
      // A terminal that an earlier search reached has had its ways looked at already.
      if (seen.contains(terminal)) continue;
      const auto isClean = [&](const item_t* item) { return !conflicts_.contains(item); };
      const item_list_t clean = waysBetween(*terminal, terminals_, isClean);
      seen.insert(clean.begin(), clean.end());
      for (const item_t* item : joinedTwice(clean))
        if (movable_.contains(item)) found.insert(item);
    }
    return found;
  }

 private:
  // What leads from the first item to the ends, over what stays as far as that goes.
  template <class Condition>
  item_list_t waysBetween(const item_t& first, const item_list_t& ends, Condition&& leadsOn) {
    std::unordered_map<const item_t*, const item_t*> cameFrom{{&first, nullptr}};
    item_list_t near{&first}, far;
    for (size_t i = 0; !near.empty() || i < far.size();) {
      // What stays is followed first, and a movable item is taken only when nothing else is left.
      // So the ways cross as few movable items as possible: one over a single via wins against one
      // over three tracks.
      if (near.empty()) near.push_back(far[i++]);
      const item_t* item = near.back();
      near.pop_back();
      for (const item_t* next : beside_[item])
        if (leadsOn(next) && cameFrom.emplace(next, item).second)
          (movable_.contains(next) ? far : near).push_back(next);
    }
    // Traced back from each end until a piece that is listed already, so a shared trunk is listed
    // once. The first item has no predecessor, which stops the trace.
    item_list_t ways;
    items_t seen;
    for (const item_t* item : ends)
      if (cameFrom.contains(item))
        for (; item && seen.insert(item).second; item = cameFrom.at(item)) ways.push_back(item);
    return ways;
  }

  // Those of the clean ways past which other copper leads, over a conflict that stays.
  item_list_t joinedTwice(const item_list_t& clean) {
    const items_t ways(clean.begin(), clean.end());
    // Shared by all floods below, so each patch of other copper is walked once.
    items_t seen = ways;
    item_list_t twice;
    for (const item_t* item : clean)
      for (const item_t* next : beside_[item]) {
        if (!seen.insert(next).second) continue;
        item_list_t others{next}, ends{item};
        bool conflictStays = false;
        // The list grows while it is walked, hence the index.
        for (size_t i = 0; i < others.size(); ++i) {
          conflictStays |= conflicts_.contains(others[i]) && !movable_.contains(others[i]);
          for (const item_t* beyond : beside_[others[i]])
            if (ways.contains(beyond))
              ends.push_back(beyond);
            else if (seen.insert(beyond).second)
              others.push_back(beyond);
        }
        // Ends A, A mean that the patch comes back to the same item and bypasses nothing. Ends A,
        // A, B mean that it joins A and B a second time.
        if (!conflictStays || std::ranges::count(ends, ends.front()) == std::ssize(ends)) continue;
        const auto isOnWay = [&](const item_t* way) { return ways.contains(way); };
        std::ranges::copy(waysBetween(*ends.front(), ends, isOnWay), std::back_inserter(twice));
      }
    return twice;
  }

  const item_list_t terminals_;
  const items_t &conflicts_, &movable_;
  std::unordered_map<const item_t*, item_list_t> beside_;
};

}  // namespace

items_t cleanWaysBesideConflicts(design_t& design, const net_t& net,
                                 const std::function<bool(item_t&)>& stays) {
  std::vector<item_t*> routing = itemsOf(net);
  std::erase_if(routing, [](const item_t* item) { return !isRouting(item->kind); });
  items_t movable, conflicts;
  for (item_t* item : routing)
    if (!stays(*item)) movable.insert(item);
  const auto isInConflict = [&](item_t* item) { return forEachRouteConflict(design, *item, isErrorOfBoard); };
  const auto lasts = [&](item_t* item) { return !movable.contains(item) && isInConflict(item); };
  // Stops at the first lasting conflict; the full set of conflicts is gathered only after that.
  if (movable.empty() || std::ranges::none_of(routing, lasts)) return {};
  for (item_t* item : routing)
    if (isInConflict(item)) conflicts.insert(item);
  return clean_ways_t(design, net, conflicts, movable).find();
}

}  // namespace kavit
