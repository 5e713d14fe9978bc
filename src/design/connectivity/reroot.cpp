/*
 * Turns contacts over so that another item stands at the top of its tree: start lists lead up to
 * parents, end lists down to children, and both sides have to change together. rerootAtItem turns
 * the whole way up to the old root and then hands parents left over where loops close to
 * reverseContact. That one turns a single contact and runs on through the chain of tracks behind
 * it. Group and net roots move along with the contacts.
 */
#include "design/connectivity/reroot.h"

#include "design/connectivity/circle_guard.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/records/net.h"

namespace kavit {
namespace {

void attachOnly(contact_list_t& contacts, item_t* item) {
  contacts.clear();
  contacts.push(item);
}

// Turns every contact on the way from the item up to the root of its tree. Returns the old root.
item_t* reversePath(item_t& item, int& itemsWithMoreParents) {
  // Needs a parent above the item. With A below B below the root C, B ends up with A in start and
  // C in end, and C with B in start.
  item_t* at = item.start.first();
  item.start.remove(at);
  item.end.push(at);

  item_t* below = &item;
  // The group that the way runs through, and where it came in.
  group_t* group = item.group;
  item_t* entry = &item;
  for (;;) {
    item_t* above = at->start.first();
    if (at->kind == item_kind_t::connection) {
      if (at->group != group) {
        // A connection belongs to the group on its upper side, which is the other one after
        // turning. The way enters the next group at the item above.
        std::swap(at->group, group);
        entry = above;
      }
    } else if (group && group->root == at) {
      group->root = entry;
    }
    if (!above) {
      at->end.remove(below);
      at->start.push(below);
      return at;
    }
    if (at->start.size() > 1) ++itemsWithMoreParents;
    at->start.replace(above, below);
    at->end.replace(below, above);
    below = at;
    at = above;
  }
}

}  // namespace

void turnTrack(item_t& track, item_t& below) {
  track.end.remove(&below);
  for (item_t* parent : track.start) track.end.push(parent);
  attachOnly(track.start, &below);
}

void rerootAtItem(design_t& design, item_t& item) {
  if (item.start.empty()) return;
  int itemsWithMoreParents = 0;
  item_t* oldRoot = reversePath(item, itemsWithMoreParents);
  if (net_t* net = oldRoot->net(); net && net->root == oldRoot) net->root = &item;

  // Where loops close, parents that the way did not come through are below the new root now.
  circle_guard_t circle(*oldRoot);
  // Relies on the parent from the way standing first in start: the others are turned, then the
  // walk goes on through the first. The count ends it early.
  for (item_t* at = oldRoot; at && at != &item && itemsWithMoreParents > 0;) {
    if (at->start.size() > 1) {
      while (at->start.size() > 1) reverseContact(design, *at, *at->start[1]);
      --itemsWithMoreParents;
    }
    at = at->start.first();
    if (circle.closedAt(at)) break;
  }
  while (item_t* parent = item.start.first()) reverseContact(design, item, *parent);
}

void reverseContact(design_t& design, item_t& item, item_t& parent) {
  item.start.remove(&parent);
  item_t* below = &item;
  item_t* at = &parent;
  while (at && isTrack(at->kind)) {
    item_t* above = at->start.first();
    if (above == &item) {
      // A loop of tracks from the item back to itself: both its ends run down to a new junction.
      const point_t meeting =
          below == &item ? otherEndPoint(*at, referencePoint(item)) : contactPosition(*at, *below);
      // With J above T2, T2 above T1 and T1 above J, turning T1 leaves both tracks below J, and
      // the new junction takes the lower ends of both.
      item_t* junction = createJunction(design, at->group, meeting, at->layers.low);
      attachOnly(at->end, junction);
      if (below != &item) {
        attachOnly(below->end, junction);
        junction->start.push(below);
        item.end.push(&parent);
      }
      junction->start.push(at);
      if (at->indexed) addItemToDesign(design, *junction);
      return;
    }
    turnTrack(*at, *below);
    below = at;
    at = above;
  }
  if (at) {
    at->end.remove(below);
    at->start.push(below);
  } else {
    at = below;
  }
  item.end.push(&parent);
  if (at->group && at->group->root == at) at->group->root = &item;
  if (net_t* net = at->net(); net && net->root == at) net->root = &item;
}

void rerootNetAtTerminal(design_t& design, net_t& net) {
  const auto isTerminal = [](const item_t& item) {
    return isCopperArea(item.kind) || item.kind == item_kind_t::pad;
  };
  for (item_t* item = net.root; item; item = nextItemOfNet(*item)) {
    if (!isTerminal(*item)) continue;
    rerootAtItem(design, *item);
    // The contacts that the walk follows have just been turned, so it must not go on.
    return;
  }
}

void hangFromRoot(design_t& design, item_t& root, const item_t* keptParent) {
  // A copy, since turning and deleting take parents out of the list.
  const contact_list_t parents = root.start;
  for (item_t* parent : parents) {
    if (parent == keptParent) continue;
    if (parent->kind == item_kind_t::connection)
      removeAndDeleteItem(design, parent);  // it closes a circle
    else if (root.start.contains(parent))
      reverseContact(design, root, *parent);
  }
}

}  // namespace kavit
