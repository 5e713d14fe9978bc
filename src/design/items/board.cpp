/*
 * Moves items in and out of the design, changes some of their marks in place and tells the
 * listeners. An item that is in has a place in the spatial tree if its kind is found by box, and
 * stands in at most one list besides. That list is worked out anew from kind, group and net at
 * removal, so a change of these in between would leave a stale entry. The indexed flag guards both
 * directions and makes a repeated call harmless.
 */
#include "design/items/board.h"

#include <algorithm>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

// Junctions, connections and error markers are marked as indexed like the rest but never enter the
// tree.
bool isFoundByBox(item_kind_t kind) {
  return kind > item_kind_t::error_letter;
}

// The list besides the spatial tree in which an item stands; null when there is none.
std::vector<item_t*>* listOf(design_t& design, const item_t& item) {
  if (item.kind == item_kind_t::error_letter) return &design.errorMarkers;
  net_t* net = item.net();
  if (!net) return nullptr;
  if (item.kind == item_kind_t::connection) return &net->connections;
  return net->groupsBuilt ? nullptr : &net->flatItems;
}

// What leaves a list has mostly joined it late.
void eraseLast(std::vector<item_t*>& list, const item_t* item) {
  // base() of a reverse iterator lies one behind its element. In the list a, b, c with b found,
  // found.base() is at c and next(found).base() is at b.
  const auto found = std::find(list.rbegin(), list.rend(), item);
  if (found != list.rend()) list.erase(std::next(found).base());
}

void indexPart(design_t& design, item_part_t& part) {
  part.indexed = true;
  if (isFoundByBox(part.kind)) design.tree.insert(&part);
}

void unindexPart(design_t& design, item_part_t& part) {
  if (part.node) design.tree.remove(&part);
  part.indexed = false;
}

void tellLooksChanged(design_t& design, item_t& item) {
  if (!item.indexed) return;
  for (design_events_t* listener : design.listeners) listener->itemLooksChanged(item);
}

}  // namespace

void addItemToDesign(design_t& design, item_t& item) {
  if (item.indexed) return;
  // Listeners hear of the item only when tree and list hold it.
  indexPart(design, item);
  for (item_part_t* part : item.parts) indexPart(design, *part);
  if (std::vector<item_t*>* list = listOf(design, item)) list->push_back(&item);
  for (design_events_t* listener : design.listeners) listener->itemAdded(item);
}

void removeItemFromDesign(design_t& design, item_t& item) {
  if (!item.indexed) return;
  // This goes out while tree and list still hold the item; itemRemoved follows when both have let
  // it go.
  for (design_events_t* listener : design.listeners) listener->itemLeaving(item);
  unindexPart(design, item);
  for (item_part_t* part : item.parts) unindexPart(design, *part);
  if (std::vector<item_t*>* list = listOf(design, item)) eraseLast(*list, &item);
  for (design_events_t* listener : design.listeners) listener->itemRemoved(item);
}

void removePart(design_t& design, item_part_t& part) {
  require(!part.master);
  if (!part.indexed) return;
  unindexPart(design, part);
  // Outline parts go together with the shape they belong to.
  for (item_part_t* other : part.item->parts)
    if (other->shapeOwner == &part) unindexPart(design, *other);
  for (design_events_t* listener : design.listeners) listener->itemLooksChanged(*part.item);
}

void updateTrackBounds(design_t& design, item_t& connection) {
  require(connection.kind == item_kind_t::connection);
  const item_t* parent = connection.start.first();
  group_t* group = parent ? parent->group : connection.group;
  if (group != connection.group) {
    // The old list must be looked up before the group changes, since listOf reaches the net
    // through the group. Between two groups of one net the list is the same and the entry stays
    // where it is.
    std::vector<item_t*>* oldList = connection.indexed ? listOf(design, connection) : nullptr;
    connection.group = group;
    std::vector<item_t*>* newList = connection.indexed ? listOf(design, connection) : nullptr;
    if (oldList != newList) {
      if (oldList) eraseLast(*oldList, &connection);
      if (newList) newList->push_back(&connection);
    }
  }
  const line_t line = itemEndPoints(connection);
  // The box may change in place because connections are not in the tree.
  connection.box = boxOfTwoPoints(line.start, line.end);
  tellLooksChanged(design, connection);
}

void setItemErrorMark(design_t& design, item_t& item, bool on) {
  bool changed = item.errorMark != on;
  item.errorMark = on;
  for (item_part_t* part : item.parts) {
    changed |= part->errorMark != on;
    part->errorMark = on;
  }
  if (changed) tellLooksChanged(design, item);
}

void setObjectFixState(item_t& item, fix_state_t state) {
  item.fixState = state;
  for (item_part_t* part : item.parts) part->fixState = state;
}

void setObjectFixState(design_t& design, item_t& item, fix_state_t state) {
  // Read before the overload overwrites it; only the master's state decides whether listeners
  // hear.
  const bool changed = item.fixState != state;
  setObjectFixState(item, state);
  if (changed) tellLooksChanged(design, item);
}

void setObjectHighlight(design_t& design, item_t& item, bool on) {
  if (item.selected == on) return;
  item.selected = on;
  tellLooksChanged(design, item);
}

void tellNetChanging(const design_t& design, net_t& net) {
  for (design_events_t* listener : design.listeners) listener->netChanging(net);
  // Set last, so that listeners can still see whether the net was modified before.
  net.modified = true;
}

void tellComponentChanging(const design_t& design, component_t& component) {
  for (design_events_t* listener : design.listeners) listener->componentChanging(component);
  component.modified = true;
}

void tellStepEnded(design_t& design) {
  for (design_events_t* listener : design.listeners) listener->stepEnded();
}

void setPushListState(design_t& design, item_t& item, push_state_t state) {
  if (item.pushState == state) return;
  // No way leads into or out of the deleted state here; repeating the present state has already
  // returned above.
  require(!isDeleted(item) && state != push_state_t::deleted);
  const push_state_t before = item.pushState;
  item.pushState = state;
  for (design_events_t* listener : design.listeners) listener->pushStateChanged(item, before);
}

void rebuildItemTree(design_t& design) {
  design.tree.rebuild();
}

}  // namespace kavit
