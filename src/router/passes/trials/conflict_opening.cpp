/*
 * Looks in each net for the way that is in conflict with the most other items, takes it out and
 * looks again until the net has none left. A first round over all nets only settles their order.
 * The ways are then searched anew before each removal, because what went out of one net may have
 * freed another.
 */
#include "router/passes/trials/conflict_opening.h"

#include <algorithm>
#include <functional>
#include <unordered_set>

#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "router/passes/rip_up.h"
#include "router/router.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

// Everything between two branches of a net, pins or open ends that may be taken out.
struct way_t {
  net_t* net = nullptr;
  item_t* item = nullptr;  // one of it
  size_t others = 0;       // items that it is in conflict with
};

using nets_t = std::unordered_set<const net_t*>;

// An item that several pieces of the way run into counts once, thanks to the set. The callback
// returns false so that the visit goes on to the next conflict.
size_t countConflicts(design_t& design, const std::vector<item_t*>& way, const nets_t* with) {
  std::unordered_set<const item_t*> others;
  for (item_t* item : way)
    forEachRouteConflict(design, *item, [&](const item_t& other) {
      if (!with || with->contains(other.net())) others.insert(&other);
      return false;
    });
  return others.size();
}

way_t worstWay(design_t& design, net_t& net, const nets_t* with) {
  way_t worst;
  if (net.fixState == net_fix_t::fixed) return worst;
  std::unordered_set<const item_t*> seen;
  for (item_t* item : itemsOf(net)) {
    if (!ripUpCandidate(design, *item) || seen.contains(item) ||
        !forEachRouteConflict(design, *item, [](const item_t&) { return true; }))
      continue;
    // The whole run is measured at its first item in conflict, and its other items are skipped
    // through the set.
    const std::vector<item_t*> way = collectTrackRun(design, *item);
    seen.insert(way.begin(), way.end());
    // Only a higher count wins, starting from 0: a way whose conflicts are all with nets outside
    // the given ones is never chosen, and of equal ways the first stays.
    if (const size_t others = countConflicts(design, way, with); others > worst.others)
      worst = {&net, item, others};
  }
  return worst;
}

void open(design_t& design, const way_t& way) {
  const deferred_delete_t deferred(design);
  tellNetChanging(design, *way.net);
  ripUpItems(design, *way.net, collectTrackRun(design, *way.item));
}

}  // namespace

bool isInConflict(design_t& design, const net_t& net) {
  return std::ranges::any_of(itemsOf(net), [&](item_t* item) {
    return ripUpCandidate(design, *item) &&
           forEachRouteConflict(design, *item, [](const item_t&) { return true; });
  });
}

void openConflicts(design_t& design, const std::vector<net_t*>& nets, const nets_t* others) {
  std::vector<way_t> worstOfNets;
  for (net_t* net : nets)
    if (const way_t way = worstWay(design, *net, others); way.net) worstOfNets.push_back(way);
  // Counts of 2, 5 and 2 put the second net first, and the other two keep their order.
  std::ranges::stable_sort(worstOfNets, std::greater(), &way_t::others);
  for (const way_t& ofNet : worstOfNets) {
    std::vector<box_t> opened;  // what covers the end of a fixed track comes back
    for (way_t way; (way = worstWay(design, *ofNet.net, others)).net;) {
      // A way found at the same box again would be taken out without end, so the net is left as it
      // is. Boxes are compared, since the items themselves have been taken out.
      if (std::ranges::find(opened, way.item->box) != opened.end()) break;
      opened.push_back(way.item->box);
      open(design, way);
    }
  }
}

}  // namespace kavit
