/*
 * Takes a set of items off the board and puts it back later, keeping what belongs together linked
 * in between. cutLoose() removes the items and puts open connections in place of their contacts
 * with copper that stays; the items can then be moved; putBack() returns them, and rejoin() joins
 * them to the copper they touch. list_ gives the order of work and members_ holds the same items
 * for quick tests, so both have to change together. Steps that may delete items hold a
 * deferred_delete_t, because their loops go on testing pointers with isDeleted().
 */
#include "design/records/moving_items.h"

#include <algorithm>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/groups.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/insert_path.h"
#include "design/editing/join_copper.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "design/records/pad_shapes.h"

namespace kavit {

namespace {

bool belongsToNet(const item_t& item) {
  return item.net() && !item.net()->isUnassigned();
}

void updateConnections(design_t& design, const item_t& item) {
  for (item_t* other : listContacts(item))
    if (other->kind == item_kind_t::connection) updateTrackBounds(design, *other);
}

}  // namespace

void moving_items_t::add(item_t& item) {
  if (members_.insert(&item).second) list_.push_back(&item);
}

// --- Leaving ---

bool moving_items_t::staysBehind(const item_t& item) const {
  // Connections may stretch to wherever an item goes, as may the wire bonds given to stretch(), so
  // neither has to be cut.
  return item.kind != item_kind_t::connection && !contains(item) && !stretching_.contains(&item);
}

void moving_items_t::cutLoose() {
  const deferred_delete_t deferred(design_);
  // The loop counts by index because add() can make list_ grow and would invalidate iterators.
  // Junctions added on the way are reached later in the same loop.
  for (size_t i = 0; i < list_.size(); ++i) {  // areas add the junctions that they keep
    item_t& item = *list_[i];
    removeItemFromDesign(design_, item);
    if (!belongsToNet(item)) continue;
    if (isPointItem(item.kind))
      cutPointLoose(item);
    else if (isCopperArea(item.kind))
      cutAreaLoose(item);
  }
}

// What met at the point goes on meeting there, as far as it shares a layer: on a via that stays, else on a
// junction.
void moving_items_t::cutPointLoose(item_t& point) {
  // The search below looks only through point.end, so the point is made the root first, with its
  // contacts on that side.
  rerootAtItem(design_, point);
  const auto findStaying = [&] {
    item_t* found = nullptr;
    // The first contact that stays is taken, but a pad or via displaces one that is neither: of a
    // track, a via and another track, the via is chosen.
    for (item_t* other : point.end)
      if (staysBehind(*other) && (!found || (isPadKind(other->kind) && !isPadKind(found->kind))))
        found = other;
    return found;
  };
  // Each pass gathers the staying contacts that share a layer with one end and ties that end to
  // the point by a connection. If a via leaves tracks on layers 1, 1 and 3, the first pass serves
  // both on layer 1 and a second the one on 3.
  while (item_t* neighbour = findStaying()) {
    item_t* end = ensureJunction(design_, point, *neighbour);
    for (item_t* other : listContacts(point))
      if (other != end && staysBehind(*other) && layerSpansOverlap(*other, *end))
        replaceContact(*other, point, *end);
    if (item_t* connection = insertIntoConnection(design_, point, *end))
      addItemToDesign(design_, *connection);
  }
}

void moving_items_t::cutAreaLoose(item_t& area) {
  rerootAtItem(design_, area);
  for (item_t* other : listContacts(area)) {
    if (!staysBehind(*other)) continue;
    // A junction where only connections start belongs to the area.
    const contact_counts_t counts = countContacts(*other);
    // The one contact that is no connection is the area itself. With three connections and the
    // area, 3 equals 4 - 1 and the junction goes along; one track more gives 3 against 5 - 1, and
    // it stays.
    if (other->kind == item_kind_t::junction && counts.connections == counts.total() - 1) {
      add(*other);
      continue;
    }
    // Anything else stays where it is. The area takes a new junction of its own along, and the
    // connection runs from that to what stays.
    item_t* own = insertJunctionBetween(design_, area, *other);
    add(*own);
    if (item_t* connection = insertIntoConnection(design_, *own, *other))
      addItemToDesign(design_, *connection);
  }
}

// --- Arriving ---

void moving_items_t::updateLayerParts() {
  for (item_t* item : list_) {
    if (!item->perLayerParts || !belongsToNet(*item)) continue;
    syncItemLayerParts(design_, *item);
    // The tree is searched, not the contacts, because those at the new place are made only in
    // putBack(). A track counts when it starts or ends exactly here, not when it passes over.
    const point_t at = referencePoint(*item);
    design_.tree.visit({at, at}, item->layers, [&](const item_part_t& part) {
      const item_t& track = *part.item;
      if (isTrack(track.kind) && track.net() == item->net() &&
          (asTrack(track).edge.start == at || asTrack(track).edge.end == at))
        addPadLayerPart(design_, *item, track.layers.low);
      return false;
    });
  }
}

namespace {

// Pads and vias of its net that a track came to lie on.
void addPointsUnder(design_t& design, item_t& track, std::vector<item_t*>& points) {
  // Points of the track's own group are left out, being joined already. The others are only
  // collected, as joining them here would change the tree during the visit.
  design.tree.visit(track.box, track.layers, [&](item_part_t& part) {
    item_t& other = *part.item;
    if (isPointItem(other.kind) && other.group != track.group && other.net() == track.net() &&
        itemsConnected(design, track, other))
      points.push_back(&other);
    return false;
  });
}

}  // namespace

// The pads of a component are turned in another way than its copper, and may end beside what they stood on.
void moving_items_t::leaveAreas(item_t& pad) {
  for (item_t* area : listContacts(pad)) {
    if (!isCopperArea(area->kind) || itemsConnected(design_, pad, *area)) continue;
    rerootAtItem(design_, pad);
    item_t* end = insertJunctionBetween(design_, pad, *area);
    // The junction goes to the spot on the area's outline nearest to the pad, so that the open
    // connection is not longer than needed.
    moveItemToPoint(design_, *end, nearestOutlinePoint(referencePoint(pad), *area));
    if (item_t* connection = insertIntoConnection(design_, pad, *end))
      addItemToDesign(design_, *connection);
    else
      tidyJunction(design_, *end, false);
  }
}

void moving_items_t::putBack() {
  // All items return before any is joined, so that the searches for touching copper also find the
  // other members.
  for (item_t* item : list_) addItemToDesign(design_, *item);
  const deferred_delete_t deferred(design_);
  for (item_t* item : std::vector(list_))
    if (isPadKind(item->kind) && belongsToNet(*item)) leaveAreas(*item);
  for (item_t* item : list_) {
    if (isDeleted(*item) || !belongsToNet(*item)) continue;
    // A pad or via is rejoined directly, an area or track through its junctions, and a track also
    // at the pads and vias that it now covers.
    std::vector<item_t*> points{item};
    if (!isPointItem(item->kind)) {
      points = listContacts(*item);
      std::erase_if(points, [](const item_t* other) { return other->kind != item_kind_t::junction; });
      if (isTrack(item->kind)) addPointsUnder(design_, *item, points);
    }
    for (item_t* point : points) {
      // Rejoining or tidying one point can delete another that is still waiting in the list.
      if (isDeleted(*point)) continue;
      rejoin(*point);
      tidyAroundItem(design_, point);
    }
  }
  for (item_t* item : list_)
    if (!isDeleted(*item)) syncItemLayerParts(design_, *item);
}

namespace {

// What a connection from the item leads to: a point item, or the area that a junction there lies on.
item_t* farEnd(const item_t& connection, const item_t& item) {
  // The far end is on the side that does not hold the item. A junction with just two contacts,
  // this connection and an area, stands for the area; with a track as a third contact it stands
  // for itself.
  item_t* end = (connection.start.contains(&item) ? connection.end : connection.start).first();
  if (!end || end->kind != item_kind_t::junction || end->start.size() + end->end.size() != 2) return end;
  for (item_t* other : listContacts(*end))
    if (isCopperArea(other->kind)) return other;
  return end;
}

// Copper areas of its own group that a pad came to lie on are attached, too: what else joins the two may go.
void attachOwnAreas(design_t& design, item_t& pad) {
  const point_t at = referencePoint(pad);
  std::vector<item_t*> areas;
  // The tree holds parts, so one area can turn up several times; the search in areas keeps it from
  // being linked twice.
  design.tree.visit({at, at}, pad.layers, [&](item_part_t& part) {
    item_t& other = *part.item;
    if (isCopperArea(other.kind) && other.group == pad.group && contactSide(pad, other) == NOT_ATTACHED &&
        std::ranges::find(areas, &other) == areas.end() && itemsConnected(design, pad, other))
      areas.push_back(&other);
    return false;
  });
  if (areas.empty()) return;
  rerootAtItem(design, pad);
  for (item_t* area : areas) linkItems(pad, *area);
}

}  // namespace

void moving_items_t::rejoin(item_t& item) {
  // Far ends of the item's connections are tried first, so that open connections close before
  // other copper below the item is considered.
  const auto findTouched = [&]() -> item_t* {
    for (const item_t* other : listContacts(item)) {
      if (other->kind != item_kind_t::connection) continue;
      item_t* end = farEnd(*other, item);
      if (end && end != &item && itemsConnected(design_, item, *end)) return end;
    }
    return copperUnder(design_, item);
  };
  while (item_t* touched = isDeleted(item) ? nullptr : findTouched()) {
    // Start and end are the same point and the path is empty: the copper meets already, so no
    // track is needed.
    const point_t at = referencePoint(item);
    std::vector<item_t*> path;
    // Nothing goes of what the two had, such as a rail that the item has been put on.
    (item.group == touched->group ? insertPathItems : joinGroupsBy)(design_, item, *touched, at, at, path);
    if (touched->kind == item_kind_t::junction) tidyJunction(design_, *touched, false);
  }
  if (isPadKind(item.kind) && !isDeleted(item)) attachOwnAreas(design_, item);
}

// --- Other items in their place ---

void moving_items_t::replace(item_t& old, item_t& replacement) {
  const deferred_delete_t deferred(design_);
  replacement.group = old.group;
  // The contacts move over before the old item is deleted, so that they do not end with it.
  transferContacts(old, replacement);
  updateConnections(design_, replacement);
  std::ranges::replace(list_, &old, &replacement);
  members_.erase(&old);
  members_.insert(&replacement);
  deleteItem(design_, &old);
  forwardDeletedItems(design_, old, replacement);
}

void moving_items_t::addTerminal(item_t& item) {
  add(item);
  if (!belongsToNet(item)) return;
  net_t& net = *item.net();
  // The terminal starts as the root of a group of its own. In a net without a root it becomes that
  // as well, and there is nothing to connect it to.
  item.group = newGroup(net);
  item.group->root = &item;
  if (!net.root) {
    net.root = &item;
    return;
  }
  rerootNetAtTerminal(design_, net);
  addItemToDesign(design_, *createConnectionItem(design_, net.root, &item));
}

void moving_items_t::dropTerminal(item_t& item) {
  const deferred_delete_t deferred(design_);
  std::erase(list_, &item);
  members_.erase(&item);
  if (belongsToNet(item)) {
    removeJunctionFromGroup(design_, item);
    // If the item is still the root after its removal, the group ends with it, and the exchange
    // leaves no pointer to the freed group.
    if (item.group->root == &item) freeGroup(std::exchange(item.group, nullptr));
  }
  removeAndDeleteItem(design_, &item);
}

}  // namespace kavit
