/*
 * Takes items off the board and decides when their memory goes: at once, or inside a deferred
 * bracket when deferDepth is back at zero. Until then they wait in pendingDeletes, marked as
 * deleted, and their replacement links let resolveReplacedItem find what stands for them.
 * deleteNetItems and clearDesign empty a net or the whole design.
 */
#include "design/editing/delete_item.h"

#include <algorithm>
#include <utility>

#include "design/connectivity/contacts.h"
#include "design/connectivity/groups.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "runtime/failures/failure.h"

namespace kavit {

deferred_delete_t::deferred_delete_t(design_t& design) : design_(design) {
  ++design_.deferDepth;
}

deferred_delete_t::~deferred_delete_t() {
  if (--design_.deferDepth > 0) return;
  for (item_t* item : std::exchange(design_.pendingDeletes, {})) design_.store.free(item);
}

void deleteItem(design_t& design, item_t* item) {
  if (!item || isDeleted(*item)) return;
  removeItemFromDesign(design, *item);
  setPushListState(design, *item, push_state_t::none);
  // Listeners are told while the item still has its parts.
  for (design_events_t* listener : design.listeners) listener->itemDeleted(*item);
  if (design.deferDepth == 0) {
    design.store.free(item);
    return;
  }
  // Only the item itself has to stay readable. Its parts go now, and the emptied list keeps them
  // from being freed twice.
  for (item_part_t* part : std::exchange(item->parts, {})) delete part;
  item->pushState = push_state_t::deleted;
  design.pendingDeletes.push_back(item);
}

void removeAndDeleteItem(design_t& design, item_t* item) {
  if (!item || isDeleted(*item)) return;
  removeItemFromDesign(design, *item);
  detachAllContacts(*item);
  deleteItem(design, item);
}

void deletePart(design_t& design, item_part_t* part) {
  removePart(design, *part);
  std::vector<item_part_t*>& parts = part->item->parts;
  // With parts P, R and Q, where P owns the shape of R, Q moves to the front and P and R go
  // together. The part must be in the list.
  const auto leaving = std::stable_partition(parts.begin(), parts.end(), [&](const item_part_t* other) {
    return other != part && other->shapeOwner != part;
  });
  require(leaving != parts.end());
  const std::vector<item_part_t*> run(leaving, parts.end());
  parts.erase(leaving, parts.end());
  for (item_part_t* record : run) delete record;
}

void deleteNetItems(design_t& design, net_t& net) {
  const deferred_delete_t deferred(design);
  if (net.isUnassigned())  // whose groups the markers belong to
    for (item_t* marker : std::vector<item_t*>(design.errorMarkers)) removeAndDeleteItem(design, marker);
  for (item_t* item : itemsOf(net)) removeAndDeleteItem(design, item);
  while (net.groups) freeGroup(net.groups);
  net.root = nullptr;
  net.connections.clear();
  net.flatItems.clear();
  net.groupsBuilt = false;
}

void clearDesign(design_t& design) {
  endActiveTool(design);
  if (design.isLoaded() || design.store.count() > 0)
    for (design_events_t* listener : design.listeners) listener->designClosing();

  // Loading fills the tree at once and builds it at the end.
  design.tree.clear();
  design.tree.flatten();
  design.errorMarkers.clear();
  design.routingAreas.clear();
  design.routingArea = nullptr;
  design.outlineEdges.clear();
  // Emptied without freeing, so that a bracket still open finds nothing left to free; the store is
  // cleared next.
  design.pendingDeletes.clear();
  design.store.clear();

  design.selection.nets.clear();
  design.nets.clear();
  design.unassignedNet.reset();
  design.components.clear();
  design.padDefinitions.clear();
  design.bondTerminal.reset();
  design.pinInfos.clear();
  design.diffPairs.clear();
  design.names = {};
  design.netsByNaturalName.clear();
  design.maxGuard = 0;
  design.totalConnections = 0;

  design.rules = {};
  design.layers = {};
  design.spacing = {};
  design.description = {};
  // An empty path makes isLoaded false. Options, listeners, view and looseLetter stay as they are.
  design.setPath({});
}

void forwardDeletedItems(design_t& design, item_t& deleted, item_t& replacement) {
  // A deleted item leading to itself would keep resolveReplacedItem going round for ever.
  if (&deleted == &replacement) return;
  deleted.replacement = &replacement;
  if (deleted.selected) setObjectHighlight(design, replacement, true);
  for (design_events_t* listener : design.listeners) listener->itemReplaced(deleted, replacement);
}

item_t* resolveReplacedItem(item_t* item) {
  while (item && isDeleted(*item)) {
    // With A, B and C deleted and D in their place, A leads to C and B to D afterwards.
    item_t* next = item->replacement;
    // The next search takes a shorter way.
    if (next && isDeleted(*next) && next->replacement) item->replacement = next->replacement;
    item = next;
  }
  return item;
}

}  // namespace kavit
