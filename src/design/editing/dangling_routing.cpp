/*
 * Strips tracks and vias that lead nowhere, and then whatever led only to them. stripItems does
 * the work for all entry points: it tests an item, notes its neighbours, unroutes it and tests
 * those in turn. Each entry point opens a deferred bracket first, because the work lists may still
 * hold items that have been deleted.
 */
#include "design/editing/dangling_routing.h"

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/items/routing_area.h"

namespace kavit {

namespace {

// Whether nothing goes on at one end of a track.
bool endsOpen(const item_t& track, const item_t* end, dangling_mode_t mode) {
  if (!end) return true;
  if (end->kind != item_kind_t::junction) return false;
  // A junction holds the track only if something else that counts meets there. With just one
  // connection besides the track, the end is closed for openEnds but open for beforeConnections.
  return !forEachContact(*end, [&](const item_t& other, contact_side_t) {
    const bool counts = other.kind != item_kind_t::connection || mode == dangling_mode_t::openEnds;
    return &other != &track && counts;
  });
}

bool isDangling(const design_t& design, item_t& item, dangling_mode_t mode) {
  if (isFixedOrHeld(item)) return false;
  if (isTrack(item.kind)) {
    // One open end is enough to make a track dangle.
    if (!endsOpen(item, item.start.first(), mode) && !endsOpen(item, item.end.first(), mode)) return false;
  } else if (item.kind == item_kind_t::via) {
    const bool connected = forEachContact(
        item, [](const item_t& other, contact_side_t) { return other.kind == item_kind_t::connection; });
    if (connected && mode == dangling_mode_t::openEnds) return false;
    // A via stays when its contacts lie on two layers or more, or when it ties layers together.
    if (contactLayers(design, item).count >= 2 || tiesLayersTogether(design, item, true)) return false;
  } else {
    return false;
  }
  return itemInRoutingArea(design, item);
}

// What may lead nowhere once the item is gone: its neighbours, and those beyond junctions.
void pushNeighbours(const item_t& item, std::vector<item_t*>& work) {
  forEachContact(item, [&](item_t& other, contact_side_t) {
    work.push_back(&other);
    // isDangling is false for a junction, so the tracks behind it have to be listed themselves.
    if (other.kind == item_kind_t::junction)
      forEachContact(other, [&](item_t& beyond, contact_side_t) {
        work.push_back(&beyond);
        return false;
      });
    return false;
  });
}

// Unroutes what dangles among the items, and what dangles because of that. Goes on while `goOn` says so.
// Returns whether there was anything.
template <class Condition>
bool stripItems(design_t& design, const std::vector<item_t*>& items, dangling_mode_t mode, Condition goOn) {
  bool found = false;
  std::vector<item_t*> work;
  for (item_t* first : items) {
    for (work.push_back(first); !work.empty();) {
      item_t& item = *work.back();
      work.pop_back();
      if (isDeleted(item) || !isDangling(design, item, mode)) continue;
      // Before unrouting, while the contacts are still there to follow.
      pushNeighbours(item, work);
      unrouteItem(design, item);
      found = true;
      if (!goOn()) return found;
    }
  }
  return found;
}

}  // namespace

void stripDanglingRouting(design_t& design, net_t& net, dangling_mode_t mode) {
  const deferred_delete_t deferred(design);
  // Each round lists the net afresh, and the last one finds nothing.
  while (stripItems(design, itemsOf(net), mode, [] { return true; })) {
  }
}

void stripDanglingAmong(design_t& design, const std::vector<item_t*>& items, dangling_mode_t mode) {
  const deferred_delete_t deferred(design);
  stripItems(design, items, mode, [] { return true; });
}

void stripDanglingInGroup(design_t& design, group_t& group) {
  const deferred_delete_t deferred(design);
  net_t& net = *group.net;
  rerootNetAtTerminal(design, net);
  const auto exists = [&] {
    // The group may be gone after an item is unrouted, so its address is only compared with those
    // in the list and not read through.
    const group_t* at = net.groups;
    while (at && at != &group) at = at->next;
    return at != nullptr;
  };
  while (stripItems(design, itemsOf(group), dangling_mode_t::openEnds, exists))
    if (!exists()) return;
  tidyNetJunctions(design, group);
}

}  // namespace kavit
