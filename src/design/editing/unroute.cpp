#include "design/editing/unroute.h"

#include <algorithm>
#include <cstdlib>

#include "design/connectivity/contacts.h"
#include "design/connectivity/groups.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/records/pad_shapes.h"

namespace kavit {

namespace {

// Pads and vias have copper on some layers only while something is attached there.
void syncPads(design_t& design, const std::vector<item_t*>& items) {
  for (item_t* item : items)
    if (isPadKind(item->kind) && !isDeleted(*item)) syncItemLayerParts(design, *item);
}

// The point item that stands where the track ended, no longer attached to it.
item_t* freeTrackEnd(design_t& design, item_t& track, contact_side_t side, point_t point) {
  item_t* contact = (side == AT_START ? track.start : track.end).first();
  if (contact && isPointItem(contact->kind)) {
    detachContact(*contact, track);
    return contact;
  }
  item_t* junction = createJunction(design, track.group, point, track.layers.low);
  addItemToDesign(design, *junction);
  if (contact) replaceContact(*contact, track, *junction);
  return junction;
}

int64_t manhattanLength(const item_t& item) {
  const line_t line = itemEndPoints(item);
  return std::abs(int64_t{line.end.x} - line.start.x) + std::abs(int64_t{line.end.y} - line.start.y);
}

}  // namespace

void unrouteItem(design_t& design, item_t& item) {
  if (item.kind == item_kind_t::via)
    removeVia(design, item);
  else if (isTrack(item.kind))
    removeTrackSegment(design, item);
}

void unrouteItems(design_t& design, const std::vector<item_t*>& items) {
  const deferred_delete_t deferred(design);
  for (item_t* item : items)
    if (!isDeleted(*item)) unrouteItem(design, *item);
}

int removeTrackSegment(design_t& design, item_t& track) {
  const deferred_delete_t deferred(design);
  // As the root of its net it has the contacts of both ends below it.
  if (track.start.empty() && track.end.size() > 1) rerootAtItem(design, *track.end.first());
  const std::vector<item_t*> contacts = listContacts(track);
  const line_t line = itemCentreLine(track);
  item_t* above = freeTrackEnd(design, track, AT_START, line.start);
  item_t* below = freeTrackEnd(design, track, AT_END, line.end);
  handOverRoots(track, above);
  deleteItem(design, &track);
  syncPads(design, contacts);

  if (above != below && splitGroupAt(*below)) {
    item_t* connection = createConnectionItem(design, above, below);
    addItemToDesign(design, *connection);
    forwardDeletedItems(design, track, *connection);
  }
  tidyJunction(design, *below, false);
  return tidyJunction(design, *above, false);
}

// --- Vias ---

namespace {

// Takes one neighbour off a via that is the root of its net, together with all that can go on from there: a
// point item, else a new junction on the layer of a track or area. Null when only connections are left.
item_t* takeNeighbour(design_t& design, item_t& via) {
  item_t* chosen = nullptr;
  forEachContact(via, [&](item_t& other, contact_side_t) {
    if (isPointItem(other.kind) || (!chosen && other.kind != item_kind_t::connection)) chosen = &other;
    return isPointItem(other.kind);
  });
  if (!chosen) return nullptr;
  item_t* neighbour = chosen;
  if (isPointItem(chosen->kind)) {
    detachContact(via, *chosen);
  } else {
    const int layer = std::max(via.layers.low, chosen->layers.low);
    neighbour = createJunction(design, via.group, referencePoint(via), layer);
    if (via.indexed) addItemToDesign(design, *neighbour);
    replaceContact(*chosen, via, *neighbour);
  }
  relinkContacts(design, via, *neighbour, RELINK_CONNECTIONS | RELINK_SHARED_LAYER);
  hangFromRoot(design, *neighbour);
  return neighbour;
}

}  // namespace

item_t* removeVia(design_t& design, item_t& via) {
  const deferred_delete_t deferred(design);
  const std::vector<item_t*> contacts = listContacts(via);
  group_t* group = via.group;
  item_t* root = group->net->root;
  rerootAtItem(design, via);
  item_t* first = takeNeighbour(design, via);
  item_t* connection = nullptr;
  if (first) {
    handOverRoots(via, first);
    while (item_t* next = takeNeighbour(design, via)) {
      if (!splitGroupAt(*next)) continue;
      connection = createConnectionItem(design, first, next);
      addItemToDesign(design, *connection);
    }
  } else {
    removeJunctionFromGroup(design, via);
  }
  const bool wasGroup = !first && group->root == &via;
  deleteItem(design, &via);
  if (wasGroup) freeGroup(group);
  if (connection) forwardDeletedItems(design, via, *connection);
  syncPads(design, contacts);
  if (root && !isDeleted(*root)) rerootAtItem(design, *root);
  return first;
}

void removeJunctionFromGroup(design_t& design, item_t& item) {
  const bool above = !item.start.empty();
  item_t* connection = above ? item.start.first() : item.end.first();
  net_t* net = item.net();
  if (!connection) {
    if (!net || net->root != &item) return;
    // What is left of the net, if anything.
    const group_t* other = net->groups;
    while (other && other->root == &item) other = other->next;
    net->root = other ? other->root : nullptr;
    return;
  }
  item_t* beyond = (above ? connection->start : connection->end).first();
  removeAndDeleteItem(design, connection);
  const contact_list_t circles = item.start;
  for (item_t* other : circles) removeAndDeleteItem(design, other);
  if (net && net->root == &item) net->root = beyond;
  if (!beyond) return;

  // Its other connections start from there now, the shortest one first.
  std::vector<item_t*> moved(item.end.begin(), item.end.end());
  for (item_t* other : moved) {
    removeItemFromDesign(design, *other);
    other->start.replace(&item, beyond);
  }
  std::ranges::stable_sort(moved, {}, [](const item_t* other) { return manhattanLength(*other); });
  for (item_t* other : moved) {
    item.end.remove(other);
    beyond->end.push(other);
    updateTrackBounds(design, *other);
    addItemToDesign(design, *other);
  }
}

}  // namespace kavit
