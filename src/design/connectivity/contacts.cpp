/*
 * Keeps the two-way contact lists of items in step: each change to a parent's end contacts is
 * matched in the child's start contacts. Simple links and cuts come first, and the functions that
 * insert junctions, cut a connection or move contacts to another item are built from them. The
 * place of an entry matters throughout, because the first start contact is the parent in the net's
 * tree. Groups do not follow a plain link or cut; only the cut that makes a new connection splits
 * the group itself.
 */
#include "design/connectivity/contacts.h"

#include <algorithm>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/groups.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "runtime/failures/failure.h"

namespace kavit {

// The new parent becomes entry 0 of the child's start contacts, so when a child is linked several
// times the last link decides its parent in the tree.
void linkItems(item_t& parent, item_t& child) {
  parent.end.push(&child);
  child.start.push(&parent);
}

void attachAtSide(contact_side_t side, item_t& item, item_t& other) {
  require(side != NOT_ATTACHED);
  if (side == AT_START)
    linkItems(other, item);
  else
    linkItems(item, other);
}

// Looks in both directions, so callers need not know which of the two is the parent. Items that
// are not attached are left as they are.
void detachContact(item_t& a, item_t& b) {
  if (a.end.remove(&b)) b.start.remove(&a);
  if (a.start.remove(&b)) b.end.remove(&a);
}

// Only the neighbours' lists change during the loops; the item's own are cleared afterwards, since
// they are being walked. Roots are not handed over, so a caller about to delete the item does that
// first.
void detachAllContacts(item_t& item) {
  for (item_t* parent : item.start) parent->end.remove(&item);
  for (item_t* child : item.end) child->start.remove(&item);
  item.start.clear();
  item.end.clear();
}

// The side is seen from the first item: AT_END means that the other one is its child. That answer
// wins if they are attached both ways.
contact_side_t contactSide(const item_t& item, const item_t& other) {
  if (item.end.contains(&other)) return AT_END;
  return item.start.contains(&other) ? AT_START : NOT_ATTACHED;
}

void replaceContact(item_t& a, item_t& b, item_t& c) {
  if (&b == &c) return;
  // An existing contact between a and c goes first, or the pair would be recorded twice. The new
  // one keeps b's place in a's list but becomes the newest entry in c's.
  detachContact(a, c);
  if (a.end.replace(&b, &c)) {
    b.start.remove(&a);
    c.start.push(&a);
  } else {
    require(a.start.replace(&b, &c));
    b.end.remove(&a);
    c.end.push(&a);
  }
}

void replaceContactRedrawn(design_t& design, item_t& connection, item_t& old, item_t& replacement) {
  replaceContact(connection, old, replacement);
  updateTrackBounds(design, connection);
}

void transferContacts(item_t& from, item_t& to) {
  // A contact between the two themselves would otherwise end up as a contact of the target with
  // itself.
  detachContact(from, to);
  for (item_t* parent : from.start) parent->end.replace(&from, &to);
  for (item_t* child : from.end) child->start.replace(&from, &to);
  // Pushing from the oldest entry on keeps the order. The entries land ahead of those the target
  // had, so the parent of the old item becomes the parent of the new one.
  for (int place = 0; place < from.start.size(); ++place) to.start.push(from.start.atPlace(place));
  for (int place = 0; place < from.end.size(); ++place) to.end.push(from.end.atPlace(place));
  from.start.clear();
  from.end.clear();
  handOverRoots(from, &to);
}

void insertBetween(item_t& item, item_t& a, item_t& b) {
  const contact_side_t side = contactSide(a, b);
  require(side != NOT_ATTACHED);
  item_t& parent = side == AT_END ? a : b;
  item_t& child = side == AT_END ? b : a;
  parent.end.replace(&child, &item);
  child.start.replace(&parent, &item);
  // Clears only the item's own side, so it must arrive without contacts; former neighbours would
  // still list it.
  item.start.clear();
  item.end.clear();
  item.start.push(&parent);
  item.end.push(&child);
}

// All children go to the first parent, even if the item has several. An item without a parent must
// have no children, as nothing could take them.
void bridgeOverItem(item_t& item) {
  if (item_t* parent = item.start.first()) {
    for (item_t* child : item.end) linkItems(*parent, *child);
  } else {
    require(item.end.empty());
  }
  detachAllContacts(item);
}

item_t* insertJunctionBetween(design_t& design, item_t& a, item_t& b) {
  // The higher of the two lowest layers is the first one that overlapping spans share: a pad from
  // layer 0 to 5 and a track on layer 3 give 3.
  item_t* junction =
      createJunction(design, a.group, contactPosition(a, b), std::max(a.layers.low, b.layers.low));
  insertBetween(*junction, a, b);
  addItemToDesign(design, *junction);
  return junction;
}

item_t* ensureJunction(design_t& design, item_t& neighbour, item_t& item) {
  return isPointItem(item.kind) ? &item : insertJunctionBetween(design, neighbour, item);
}

// Two tracks that meet directly first become track, junction, junction, track, and the cut falls
// between the junctions. The contact must be gone before the group is split, because the split
// follows the contacts that remain; if another way still joins the two, no connection is made.
item_t* insertIntoConnection(design_t& design, item_t& a, item_t& b) {
  const contact_side_t side = contactSide(a, b);
  require(side != NOT_ATTACHED);
  item_t* parent = side == AT_END ? &a : &b;
  item_t* child = side == AT_END ? &b : &a;
  // The cut always falls between two point items.
  if (!isPointItem(parent->kind)) parent = insertJunctionBetween(design, *parent, *child);
  if (!isPointItem(child->kind)) child = insertJunctionBetween(design, *parent, *child);
  detachContact(*parent, *child);
  return splitGroupAt(*child) ? createConnectionItem(design, parent, child) : nullptr;
}

void relinkContacts(design_t& design, item_t& from, item_t& to, int flags) {
  const auto reaches = [&](const item_t& other) {
    return layerSpansOverlap(other, to) && takesContact(design, to, other);
  };
  const auto relink = [&](const contact_list_t& contacts) {
    // Works on a copy because replacing a contact takes entries out of the list being walked.
    const contact_list_t before = contacts;
    for (item_t* other : before) {
      if (other == &to) {
        if (flags & RELINK_DETACH) detachContact(from, to);
      } else if (contactSide(*other, from) == NOT_ATTACHED) {
        continue;  // moved already: it was attached on both sides
      } else if (other->kind == item_kind_t::connection) {
        // Connections move only with their own flag, not with RELINK_ALL. So RELINK_ALL with
        // RELINK_NOT_END moves the start contacts and leaves connections where they are.
        if (flags & RELINK_CONNECTIONS) replaceContactRedrawn(design, *other, from, to);
      } else if ((flags & RELINK_ALL) || ((flags & RELINK_SHARED_LAYER) && reaches(*other))) {
        replaceContact(*other, from, to);
      }
    }
  };
  if (!(flags & RELINK_NOT_END)) relink(from.end);
  if (!(flags & RELINK_NOT_START)) relink(from.start);
}

// Puts each contact into exactly one count; a kind that fits none is a program failure. An item
// attached twice is counted twice.
contact_counts_t countContacts(const item_t& item) {
  contact_counts_t counts;
  forEachContact(item, [&](const item_t& other, contact_side_t) {
    if (isTrack(other.kind))
      ++counts.tracks;
    else if (isCopperArea(other.kind))
      ++counts.areas;
    else if (other.kind == item_kind_t::connection)
      ++counts.connections;
    else if (isPointItem(other.kind))
      ++counts.points;
    else
      programFailure();
    return false;
  });
  return counts;
}

std::vector<item_t*> listContacts(const item_t& item) {
  std::vector<item_t*> contacts;
  contacts.reserve(static_cast<size_t>(item.start.size() + item.end.size()));
  // With start contacts A, B and end contacts C, D, newest first, the list reads D, C, B, A.
  for (int place = 0; place < item.end.size(); ++place) contacts.push_back(item.end.atPlace(place));
  for (int place = 0; place < item.start.size(); ++place) contacts.push_back(item.start.atPlace(place));
  return contacts;
}

bool isConnectedJunction(const item_t& item) {
  if (item.kind != item_kind_t::junction) return false;
  const contact_counts_t counts = countContacts(item);
  return counts.tracks > 0 && counts.connections > 0;
}

// Also true for an item without contacts.
bool onlyConnectionsAttached(const item_t& item) {
  return !forEachContact(
      item, [](const item_t& other, contact_side_t) { return other.kind != item_kind_t::connection; });
}

bool singleTrackEnd(const item_t& item) {
  int tracks = 0;
  const bool others = forEachContact(item, [&](const item_t& other, contact_side_t) {
    tracks += isTrack(other.kind);
    return !isTrack(other.kind) && other.kind != item_kind_t::connection;
  });
  return !others && tracks == 1;
}

// Contacts of other kinds are ignored, unlike in singleTrackEnd, which turns down an item that has
// any besides tracks and connections.
item_t* soleAttachedTrack(const item_t& item) {
  item_t* track = nullptr;
  const bool several = forEachContact(item, [&](item_t& other, contact_side_t) {
    if (!isTrack(other.kind)) return false;
    if (track) return true;
    track = &other;
    return false;
  });
  return several ? nullptr : track;
}

}  // namespace kavit
