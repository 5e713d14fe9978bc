/*
 * Draws one conflict of the given nets at random and a square of random size around it, then takes
 * out the ways of all movable nets that reach into the square. The items are first gathered from
 * the search tree and only afterwards removed, net by net, so that the tree does not change during
 * the visit. Whole ways go, even where just one piece lies inside, and the connections of each net
 * are refreshed so that it can be routed again.
 */
#include "router/passes/trials/fresh_ground.h"

#include <algorithm>
#include <utility>

#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/ratsnest/connections.h"
#include "geometry/coordinate.h"
#include "router/passes/rip_up.h"
#include "router/router.h"
#include "runtime/memory/list.h"

namespace kavit {

namespace {

constexpr coord_t MOST_PITCHES = 6;  // of tracks, from the conflict to what stays

std::vector<point_t> conflictPlaces(design_t& design, const std::vector<net_t*>& nets) {
  std::vector<point_t> places;
  for (const net_t* net : nets)
    for (item_t* item : itemsOf(*net)) {
      if (!ripUpCandidate(design, *item)) continue;
      forEachRouteConflict(design, *item, [&](const item_t& other) {
        // Where two of the nets are in conflict with each other, the place can be listed from both
        // sides, which makes it likelier to be drawn.
        places.push_back(boxCentre(boxOverlap(item->box, other.box)));
        return false;
      });
    }
  return places;
}

// Of nets that take no part in the run nothing is held: all of it stays.
bool mayMove(const router_t& router, const net_t& net) {
  return net.selected && net.fixState == net_fix_t::free && !net.ordered && !router.pass.pairs.contains(&net);
}

using routing_t = std::vector<std::pair<net_t*, item_t*>>;

void takeOutWays(design_t& design, net_t& net, const routing_t& through) {
  const deferred_delete_t deferred(design);
  std::vector<item_t*> ways;
  for (const auto& [owner, item] : through) {
    if (owner != &net) continue;
    const std::vector<item_t*> way = collectTrackRun(design, *item);
    ways.insert(ways.end(), way.begin(), way.end());
  }
  // A way with several pieces in the square was collected once for each of them, but its items may
  // be ripped up only once.
  listUnique(ways);
  tellNetChanging(design, net);
  ripUpItems(design, net, std::move(ways));
  refreshNetConnections(design, net);
}

}  // namespace

std::vector<net_t*> clearAroundConflict(router_t& router, const std::vector<net_t*>& nets,
                                        std::minstd_rand& random) {
  design_t& design = router.design;
  const std::vector<point_t> places = conflictPlaces(design, nets);
  if (places.empty()) return {};
  const point_t at = places[random() % places.size()];
  // From one to six pitches to each side: with a pitch of 300, a draw of 8 gives 1 + 8 % 6 = 3
  // pitches, so 900.
  const coord_t reach = design.rules.minimumTrackPitch * (1 + static_cast<coord_t>(random() % MOST_PITCHES));
  const box_t ground = grownBox({at, at}, reach);

  routing_t routing;
  std::vector<net_t*> there;
  design.tree.visit(ground, {design.layers.first, design.layers.last}, [&](const item_part_t& part) {
    net_t* net = part.item->net();
    // Returning false lets the visit go on, here past items without a net and those that have to
    // stay.
    if (!net || !ripUpCandidate(design, *part.item) || !mayMove(router, *net)) return false;
    routing.emplace_back(net, part.item);
    if (std::ranges::find(there, net) == there.end()) there.push_back(net);
    return false;
  });
  for (net_t* net : there) takeOutWays(design, *net, routing);
  return there;
}

}  // namespace kavit
