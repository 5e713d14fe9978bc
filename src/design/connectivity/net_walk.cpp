/*
 * Walks the tree of a net or of one group without a stack, finding each next item from the current
 * one through its parent and its place among the parent's end contacts. Parents can come before
 * their children or after them, and the lists of a net's or group's items are gathered in the
 * first order. Two further walks follow a run of tracks along the first contact on a side, with a
 * guard against circles.
 */
#include "design/connectivity/net_walk.h"

#include "design/connectivity/circle_guard.h"
#include "design/connectivity/reroot.h"
#include "design/records/net.h"
#include "runtime/failures/failure.h"

namespace kavit {
namespace {

// The walks below visit a whole net when `group` is null, else only items of that group. A connection belongs
// to its parent's group, so a group ends there.

item_t* parentIn(const item_t& item, const group_t* group) {
  item_t* parent = item.start.first();
  if (!parent || !group) return parent;
  return parent->group == group && parent->kind != item_kind_t::connection ? parent : nullptr;
}

// The next child among the parent's end contacts older than `place`.
item_t* childBefore(const item_t& parent, int place, const group_t* group) {
  if (group && parent.kind == item_kind_t::connection) return nullptr;
  while (place-- > 0) {
    item_t* child = parent.end.atPlace(place);
    // An item may hang from several others where copper forms a loop. Only its first start contact
    // counts as parent, so it is not visited again from the rest.
    if (child->start.first() != &parent || (group && child->group != group)) continue;
    // Remembered for nextSibling, which can then go on from here without a search.
    child->placeInParent = place;
    return child;
  }
  return nullptr;
}

item_t* firstChild(const item_t& item, const group_t* group) {
  return childBefore(item, item.end.size(), group);
}

item_t* nextSibling(const item_t& item, const item_t& parent, const group_t* group) {
  int place = item.placeInParent;
  // The remembered place may be out of date after contacts changed, so it is checked and looked up
  // again if wrong. An item no longer in the list gets size(), which ends the row of siblings.
  if (place >= parent.end.size() || parent.end.atPlace(place) != &item) place = parent.end.placeOf(&item);
  return place < parent.end.size() ? childBefore(parent, place, group) : nullptr;
}

// Goes down first, then climbs until an ancestor has an older sibling. For a root R with children
// A and B, A the newer, and C below A, the order is R, A, C, B.
item_t* nextParentFirst(const item_t& item, const group_t* group) {
  if (item_t* child = firstChild(item, group)) return child;
  const item_t* at = &item;
  while (const item_t* parent = parentIn(*at, group)) {
    if (item_t* sibling = nextSibling(*at, *parent, group)) return sibling;
    at = parent;
  }
  return nullptr;
}

item_t* firstLeaf(item_t* item, const group_t* group) {
  while (item) {
    item_t* child = firstChild(*item, group);
    if (!child) break;
    item = child;
  }
  return item;
}

// The same tree gives C, A, B, R, provided the walk starts at the first leaf. The next item is
// found through the parent, so ask for it before detaching the current one.
item_t* nextChildrenFirst(const item_t& item, const group_t* group) {
  item_t* parent = parentIn(item, group);
  if (!parent) return nullptr;
  item_t* sibling = nextSibling(item, *parent, group);
  return sibling ? firstLeaf(sibling, group) : parent;
}

std::vector<item_t*> collect(item_t* root, const group_t* group) {
  std::vector<item_t*> items;
  for (item_t* item = root; item; item = nextParentFirst(*item, group)) {
    // In a circle of parents the walk comes back to the root and would go on forever.
    if (item == root && !items.empty()) break;
    items.push_back(item);
  }
  return items;
}

}  // namespace

item_t* nextItemOfNet(const item_t& item) {
  return nextParentFirst(item, nullptr);
}
item_t* nextItemInGroup(const item_t& item) {
  return nextParentFirst(item, item.group);
}
item_t* firstLeafOfNet(item_t* root) {
  return firstLeaf(root, nullptr);
}
item_t* nextItemOfNetPostorder(const item_t& item) {
  return nextChildrenFirst(item, nullptr);
}
item_t* firstLeafInGroup(item_t* root) {
  return root ? firstLeaf(root, root->group) : nullptr;
}
item_t* nextItemPostorder(const item_t& item) {
  return nextChildrenFirst(item, item.group);
}

std::vector<item_t*> itemsOf(const net_t& net) {
  // Before the groups are built the items stand in a flat list, which is returned last entry
  // first.
  if (net.groupsBuilt) return collect(net.root, nullptr);
  return {net.flatItems.rbegin(), net.flatItems.rend()};
}
std::vector<item_t*> itemsOf(const group_t& group) {
  return collect(group.root, &group);
}

// Ends at the first item that is not a track, or at the last track when nothing follows or the run
// closes. An item that is no track comes back unchanged.
item_t* followTrack(item_t& item, contact_side_t side) {
  require(side != NOT_ATTACHED);
  item_t* at = &item;
  circle_guard_t circle(item);
  while (isTrack(at->kind)) {
    item_t* next = (side == AT_START ? at->start : at->end).first();
    if (!next || circle.closedAt(next)) break;
    at = next;
  }
  return at;
}

std::vector<item_t*> collectTrackRun(design_t& design, item_t& item) {
  // Comes before any contact is read, so that the run follows the tree as rerooting leaves it.
  if (item.group) rerootNetAtTerminal(design, *item.group->net);
  std::vector<item_t*> run{&item};
  for (const contact_side_t side : {AT_START, AT_END}) {
    circle_guard_t circle(item);
    item_t* at = &item;
    for (;;) {
      at = (side == AT_START ? at->start : at->end).first();
      if (!at || circle.closedAt(at)) break;
      if (isTrack(at->kind))
        run.push_back(at);
      else if (at->kind != item_kind_t::via || at->start.size() != 1 || at->end.size() != 1)
        break;
    }
  }
  return run;
}

}  // namespace kavit
