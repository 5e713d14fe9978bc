// Takes away the routing of a net that is about to be routed again.
#pragma once

#include <functional>
#include <vector>

#include "design/editing/dangling_routing.h"
#include "design/items/item.h"

namespace kavit {

struct design_t;

// For the rest of the run, what a wide track that stays needs to keep its distance.
void holdNarrowEnds(design_t& design, net_t& net);
// What carries an error mark; when smoothing, all that is not fixed.
void ripUpForReroute(design_t& design, net_t& net);
// Those of the items that may go, and what hangs loose then. In a deferred bracket.
void ripUpItems(design_t& design, net_t& net, std::vector<item_t*> items);
// Older tracks that join pins must not go for loose ends, nor those that only seem to end in the open,
// unless they are in conflict.
void stripLooseEnds(design_t& design, net_t& net, dangling_mode_t mode);
// What is too close to a track or via, or to the copper that a pad or a via that stays has on an inner layer
// only because the track ends there. Until visit returns true; returns whether it did.
bool forEachRouteConflict(design_t& design, item_t& item, const std::function<bool(item_t&)>& visit);
// Whether a conflict with it is one for everybody. The border of a routing area only tells where to route.
inline bool isErrorOfBoard(const item_t& other) {
  return other.kind != item_kind_t::routing_area;
}
// Whether a track or via may be ripped up at all.
bool ripUpCandidate(const design_t& design, item_t& item);
// Wider than the rules of its net and the user's choice ask: somebody has made the track so.
bool isWideOnPurpose(const design_t& design, const item_t& track);

}  // namespace kavit
