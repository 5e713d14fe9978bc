#include "router/passes/needless_rings.h"

#include <algorithm>
#include <tuple>

#include "checks/clearance_check.h"
#include "checks/copper_ways.h"
#include "checks/joined_by_touch.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/items/board.h"
#include "design/records/statistics.h"
#include "geometry/nearest_point.h"
#include "router/passes/bypassed_loops.h"

namespace kavit {

namespace {

constexpr size_t MOST_RINGS = 20;  // more are in nets that lie on themselves all over, and none stands out

// Of the tracks that lie where some lay before, however they are divided.
double lengthOver(const net_checkpoint_t& before, const net_checkpoint_t& now) {
  const auto liesOn = [](const edge_t& part, const edge_t& whole) {
    return pointEdgeDistance(part.start, whole) <= 1 && pointEdgeDistance(part.end, whole) <= 1;
  };
  double length = 0;
  for (const auto& track : now.tracks)
    if (std::ranges::any_of(before.tracks, [&](const auto& old) {
          return old.layer == track.layer && (liesOn(track.edge, old.edge) || liesOn(old.edge, track.edge));
        }))
      length += pointDistanceD(track.edge.start, track.edge.end);
  return length;
}

bool cutRing(design_t& design, net_t& net, const net_checkpoint_t* lasting) {
  // What goes may have covered the round end of a wide track.
  const auto isInConflict = [&](item_t* item) { return !itemIsClear(design, *item); };
  const auto look = [&] {
    return std::tuple(missingWithoutTouch(design, net), net.connections.size(),
                      std::ranges::count_if(itemsOf(net), isInConflict), netRouteStats(design, net).total);
  };
  const std::vector<short_cut_t> rings = copper_ways_t(design, net).ringsByTouch();
  if (rings.size() > MOST_RINGS) return false;
  for (const short_cut_t& ring : rings) {
    if (isCopperArea(ring.to.item->kind)) continue;
    auto shorter = withoutLoop(design, net, ring);
    if (!shorter) shorter = withoutEndOfLoop(design, net, ring);
    if (!shorter) continue;
    const net_checkpoint_t found = makeCheckpoint(net);
    if (lasting && lengthOver(*lasting, *shorter) < lengthOver(*lasting, found) - 1) continue;
    const auto before = look();
    tellNetChanging(design, net);
    restoreCheckpoint(design, net, *shorter);
    if (look() < before) return true;
    restoreCheckpoint(design, net, found);
    return false;  // the others were found on items that are gone
  }
  return false;
}

}  // namespace

void cutRings(design_t& design, net_t& net, const net_checkpoint_t* lasting) {
  while (cutRing(design, net, lasting)) continue;
}

}  // namespace kavit
