/*
 * Chooses which tracks and vias of a net go before it is routed again, and removes them with what
 * hangs loose afterwards. Fix states steer this: ripUpCandidate turns down what is fixed or held,
 * so holding an item protects it, be it for the run or just while loose ends are stripped. Error
 * marks lead ripUpForReroute to its items, which ripUpItems then removes in a set order. The
 * conflict search uses the same test to tell which pads and vias stay.
 */
#include "router/passes/rip_up.h"

#include <algorithm>
#include <array>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "checks/clearance_check.h"
#include "checks/joined_by_touch.h"
#include "checks/short_cuts.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/unroute.h"
#include "design/items/board.h"
#include "design/items/routing_area.h"
#include "design/records/pad_shapes.h"
#include "push/narrow_ends.h"

namespace kavit {

namespace {

// Copper on an inner layer that a pad or via only has because something is attached there goes with it.
void collectTracksAtLayerParts(const design_t& design, const item_t& item, std::vector<item_t*>& items) {
  for (const item_part_t* part : item.parts) {
    if (!part->errorMark || !isPadLayerPart(design, *part)) continue;
    forEachContact(item, [&](item_t& other, contact_side_t) {
      if (isTrack(other.kind) && other.layers.low == part->layers.low && ripUpCandidate(design, other))
        items.push_back(&other);
      // False keeps the walk going, so that all tracks on the layer are collected and not just the
      // first.
      return false;
    });
  }
}

std::vector<item_t*> viasAtEnds(const std::vector<item_t*>& items) {
  std::vector<item_t*> vias;
  for (const item_t* item : items)
    if (isTrack(item->kind))
      for (item_t* end : {item->start.first(), item->end.first()})
        if (end && end->kind == item_kind_t::via) vias.push_back(end);
  return vias;
}

// Its ways have gone, and it would only stay because it leads into planes on several layers.
bool isLeftOnPlanes(const design_t& design, item_t& via) {
  const auto endsHere = [](const item_t& other, contact_side_t) { return isTrack(other.kind); };
  // The check for deletion comes first, as the via may have gone along with the tracks.
  return !isDeleted(via) && ripUpCandidate(design, via) && !forEachContact(via, endsHere) &&
         tiesLayersTogether(design, via) && !standsInPad(design, via);
}

}  // namespace

// Looks at the item itself, then at copper that pads would get where the track ends, then at layer
// copper already there. The same neighbour can be visited in more than one of these steps.
bool forEachRouteConflict(design_t& design, item_t& item, const std::function<bool(item_t&)>& visit) {
  if (forEachConflict(design, item, visit)) return true;
  if (!isTrack(item.kind)) return false;
  // Where it ends on a via that stands on a pad, that pad gets copper, too.
  for (const bare_pad_t& bare : padsToGetCopper(design, item)) {
    // This copper does not exist yet; it is built here only to be tested.
    std::optional<pad_item_t> copper = missingLayerCopper(design, *bare.pad, bare.layer);
    if (bare.atEnd && copper && forEachConflict(design, *copper, visit)) return true;
  }
  return forEachContact(item, [&](item_t& end, contact_side_t) {
    // An end that may be ripped up itself is passed over, as only copper that stays counts here.
    if (!end.perLayerParts || ripUpCandidate(design, end)) return false;
    return std::ranges::any_of(end.parts, [&](item_part_t* part) {
      return part->layers.low == item.layers.low && isPadLayerPart(design, *part) &&
             forEachConflict(design, *part, visit);
    });
  });
}

bool ripUpCandidate(const design_t& design, item_t& item) {
  return isRouting(item.kind) && !isFixedOrHeld(item) && itemInRoutingArea(design, item);
}

// The track must be wider than all three widths, and equal is not enough: where the rules give 6
// necked and 10 unnecked, a track of 10 does not count but one of 12 does.
bool isWideOnPurpose(const design_t& design, const item_t& track) {
  const std::array types{width_type_t::necked, width_type_t::unnecked, design.options.widthType};
  return std::ranges::all_of(types, [&](width_type_t type) {
    return asTrack(track).width > netTrackWidth(design, *track.net(), track.layers.low, type);
  });
}

void holdNarrowEnds(design_t& design, net_t& net) {
  for (item_t* item : itemsOf(net)) {
    if (isFixedOrHeld(*item) || !coversFixedEnd(design, *item)) continue;
    tellNetChanging(design, net);
    // Of what is in conflict itself the end is enough.
    const bool goes = design.options.reroute && !itemIsClear(design, *item);
    // Without a tip, the whole track is held below.
    item_t* tip = goes ? splitCoverOfFixedEnd(design, *item) : nullptr;
    setObjectFixState(design, tip ? *tip : *item, fix_state_t::held);
  }
}

void ripUpItems(design_t& design, net_t& net, std::vector<item_t*> items) {
  const deferred_delete_t deferred(design);
  narrow_ends_t ends(design);
  if (!design.options.errors) ends.watchAll(net);
  std::erase_if(items, [&](item_t* item) { return !ripUpCandidate(design, *item); });
  // The vias are found through the contacts of the tracks, so this has to happen before those are
  // unrouted.
  std::vector<item_t*> vias = viasAtEnds(items);
  unrouteItems(design, items);
  // Only now can be seen which vias have lost their last track; one where another track still ends
  // is left alone.
  std::erase_if(vias, [&](item_t* via) { return !isLeftOnPlanes(design, *via); });
  unrouteItems(design, vias);
  stripDanglingRouting(design, net, dangling_mode_t::beforeConnections);
  ends.keepClear();
  net.connectionsStale = true;
}

void ripUpForReroute(design_t& design, net_t& net) {
  std::vector<item_t*> items;
  for (item_t* item : itemsOf(net)) {
    if ((design.options.smoothing || item->errorMark) && ripUpCandidate(design, *item)) items.push_back(item);
    // The mark is on the pad's or via's layer copper here, so the track that causes it may carry
    // none itself.
    if (item->perLayerParts) collectTracksAtLayerParts(design, *item, items);
  }
  // With nothing to rip up, the net's connections are not marked stale.
  if (!items.empty()) ripUpItems(design, net, std::move(items));
}

void stripLooseEnds(design_t& design, net_t& net, dangling_mode_t mode) {
  std::unordered_set<const group_t*> joined;
  // When rerouting, the set stays empty, and only touching items that are still prerouted can be
  // kept.
  if (!design.options.reroute) joined = groupsJoinedByTouch(design, net);
  std::unordered_set<const item_t*> touching;
  for (const loose_joint_t& joint : findLooseEnds(design, net)) touching.insert({joint.routing, joint.other});
  std::vector<std::pair<item_t*, fix_state_t>> kept;
  for (item_t* item : itemsOf(net)) {
    const bool isKept =
        joined.contains(item->group) ||
        (touching.contains(item) && (!design.options.reroute || item->fixState == fix_state_t::preroute));
    // The state is noted for the way back: held is just a means to get these items past the
    // stripping, and they must be candidates for ripping up again afterwards.
    if (isKept && ripUpCandidate(design, *item) && itemIsClear(design, *item))
      kept.emplace_back(item, fix_state_t{item->fixState});
  }
  for (const auto& [item, state] : kept) setObjectFixState(design, *item, fix_state_t::held);
  stripDanglingRouting(design, net, mode);
  for (const auto& [item, state] : kept) setObjectFixState(design, *item, state);
}

}  // namespace kavit
