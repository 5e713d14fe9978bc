/*
 * Removes needless junctions and then deals with the tracks that this brings together. A junction
 * is classified by its contacts, and its class picks the way it goes. Changes spread in one of two
 * ways: with join set, the two tracks are merged at once; with a work list, the neighbours of a
 * change are put back on it and tidyWork runs until it is empty. Deletions are deferred meanwhile,
 * so that pointers held in lists can still be tested with isDeleted.
 */
#include "design/editing/tidy_junctions.h"

#include <algorithm>
#include <iterator>

#include "design/connectivity/groups.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidying.h"
#include "design/editing/unroute.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "runtime/failures/failure.h"

namespace kavit {

// The order of the tests matters: a point item wins over all other contacts. Items that are no
// junctions give keep, so any item may be passed.
junction_class_t classifyJunction(const item_t& item) {
  if (item.kind != item_kind_t::junction || isFixedOrHeld(item)) return junction_class_t::keep;
  const contact_counts_t counts = countContacts(item);
  if (counts.points > 0) return junction_class_t::onPointItem;
  // This also holds for a junction without any contacts, as 0 equals 0.
  if (counts.connections == counts.total()) return junction_class_t::lone;
  if (counts.total() == 1 && counts.areas == 1) return junction_class_t::onArea;
  if (counts.total() != 2 || counts.tracks != 2) return junction_class_t::keep;
  if (item.start.size() == 1) return junction_class_t::twoTracks;
  // Two tracks that lead back to one item close a circle.
  const contact_side_t side = item.end.empty() ? AT_START : AT_END;
  // Both tracks are on this side, since the total is two and the start does not have exactly one.
  // If both run from pad P to this junction, both lead back to P, and the junction stays.
  const contact_list_t& tracks = side == AT_START ? item.start : item.end;
  return followTrack(*tracks[0], side) == followTrack(*tracks[1], side) ? junction_class_t::keep
                                                                        : junction_class_t::twoTracks;
}

// --- One junction ---

bool tidying_t::tidyJunction(item_t& junction, bool join) {
  if (isDeleted(junction)) return true;
  const deferred_delete_t deferred(design_);
  switch (classify(junction)) {
    case junction_class_t::keep:
      return false;
    case junction_class_t::lone:
      removeLone(junction);
      return true;
    case junction_class_t::onArea:
      removeFromArea(junction);
      return true;
    case junction_class_t::twoTracks:
      return joinTwoTracks(junction, join);
    case junction_class_t::onPointItem:
      mergeIntoPointItem(junction);
      return true;
  }
  programFailure();
}

// A group of its own that nothing but connections lead to.
void tidying_t::removeLone(item_t& junction) {
  removeJunctionFromGroup(design_, junction);
  group_t* group = junction.group;
  removeAndDeleteItem(design_, &junction);
  if (!group || group->root != &junction) return;
  // Cleared before the group is freed, because the deleted junction stays readable until the
  // deferred deletion ends.
  junction.group = nullptr;
  freeGroup(group);
}

void tidying_t::removeFromArea(item_t& junction) {
  // An area below the junction would lose what it hangs from, so it is made the root first. An
  // area above needs nothing.
  if (item_t* area = junction.end.first()) rerootAtItem(design_, *area);
  removeAndDeleteItem(design_, &junction);
}

bool tidying_t::joinTwoTracks(item_t& junction, bool join) {
  // It needs one of them above and one below.
  if (junction.start.empty()) {
    // The junction has both tracks below it. With the root at the far end of one, that track comes
    // to lie above the junction.
    rerootAtItem(design_, *followTrack(*junction.end.first(), AT_END));
  } else if (junction.end.empty()) {
    // Both tracks are above. The second is noted before rerooting, which can change the contact
    // lists.
    item_t* second = junction.start[1];
    rerootAtItem(design_, *followTrack(*junction.start.first(), AT_START));
    if (junction.end.empty()) reverseContact(design_, junction, *second);
  }
  // Read only now, since rerooting moves contacts from one side to the other.
  item_t *above = junction.start.first(), *below = junction.end.first();
  if (!above || !below || above == below) return false;
  // The tracks must be attached to each other before tidyTrack, which refuses a pair where the
  // second is not at the end of the first.
  bridgeOverItem(junction);
  removeAndDeleteItem(design_, &junction);
  if (join) tidying_t(design_, nullptr, kept_).tidyTrack(*above, *below);
  return true;
}

void tidying_t::mergeIntoPointItem(item_t& junction) {
  item_t* node = nullptr;
  forEachContact(junction, [&](item_t& other, contact_side_t) {
    // There is one for certain: the class onPointItem means that at least one contact is a point
    // item.
    if (isPointItem(other.kind)) node = &other;
    return node != nullptr;
  });
  // With the node as root, a track between the two starts at the node and ends at the junction,
  // which is what the loop below looks for.
  rerootAtItem(design_, *node);
  // A track between the two has no length.
  for (item_t* parent : contact_list_t(junction.start))
    if (isTrack(parent->kind) && parent->start.first() == node) removeAndDeleteItem(design_, parent);
  relinkContacts(design_, junction, *node, RELINK_CONNECTIONS | RELINK_ALL | RELINK_DETACH);
  hangFromRoot(design_, *node);
  removeAndDeleteItem(design_, &junction);
  // Whoever still holds the junction can be led on to the node.
  forwardDeletedItems(design_, junction, *node);
}

// --- Work lists ---

void tidying_t::tidyWork(bool loneEnds) {
  const deferred_delete_t deferred(design_);
  while (!work_->empty()) {
    item_t& item = *work_->back();
    work_->pop_back();
    // An item can be on the list more than once, or be deleted by the tidying of another.
    if (isDeleted(item)) continue;
    if (isTrack(item.kind))
      tidyWorkTrack(item);
    else if (item.kind == item_kind_t::junction && !tidyWorkJunction(item) && loneEnds)
      removeStub(item);
  }
}

bool tidying_t::tidyWorkJunction(item_t& junction) {
  // Listed beforehand, as a junction that is gone has no contacts to put on the list.
  const std::vector<item_t*> contacts = listContacts(junction);
  if (classify(junction) == junction_class_t::keep) {
    // A track that has shrunk to nothing goes all the same.
    std::ranges::copy_if(contacts, std::back_inserter(*work_), [](const item_t* item) {
      return isTrack(item->kind) && asTrack(*item).edge.start == asTrack(*item).edge.end;
    });
    return false;
  }
  // The tracks are not joined here: they go on the list, and tidyWorkTrack joins them.
  if (!tidyJunction(junction, false)) return false;
  work_->insert(work_->end(), contacts.begin(), contacts.end());
  return true;
}

void tidying_t::tidyWorkTrack(item_t& track) {
  const line_t ends = itemEndPoints(track);
  if (ends.start == ends.end) {
    item_t *above = track.start.first(), *below = track.end.first();
    if (dropTracks(track, track)) changedAround({above, below});
    return;
  }
  for (const contact_side_t side : {AT_START, AT_END}) {
    // A copy, because tidying changes the lists. After the first success the method returns, as
    // the track itself may be gone; what is left comes round again through the list.
    for (item_t* other : contact_list_t(side == AT_START ? track.start : track.end)) {
      if (isPointItem(other->kind)) {
        if (tidyWorkJunction(*other) || foldBacktrack(*other, track)) return;
        continue;
      }
      require(isTrack(other->kind));
      // The track attached at the other's end has to be the second argument, so the order depends
      // on the side.
      if (!(side == AT_START ? tidyTrack(*other, track) : tidyTrack(track, *other))) continue;
      // A merge may have put the other track in this one's place; then the survivor goes on the
      // list.
      changedAround({resolveReplacedItem(&track)});
      return;
    }
  }
}

// A track that only leads away from its neighbour to where connections start: they start at the neighbour.
void tidying_t::removeStub(item_t& junction) {
  if (mustStay(junction) || !singleTrackEnd(junction)) return;
  item_t& track = *soleAttachedTrack(junction);
  item_t* neighbour = track.start.first() == &junction ? track.end.first() : track.start.first();
  if (mustStay(track) || !neighbour || neighbour == &junction) return;
  // The far end may be another track. Connections need a point item to start from, so a junction
  // is put between.
  neighbour = ensureJunction(design_, track, *neighbour);
  rerootAtItem(design_, *neighbour);
  relinkContacts(design_, junction, *neighbour, RELINK_CONNECTIONS);
  removeAndDeleteItem(design_, &track);
  removeAndDeleteItem(design_, &junction);
  // The neighbour may now be a stub itself, so a chain of such tracks is taken away piece by
  // piece.
  work_->push_back(neighbour);
}

// --- For other rooms ---

bool tidyJunction(design_t& design, item_t& junction, bool join) {
  return tidying_t(design).tidyJunction(junction, join);
}

bool tidyTrack(design_t& design, item_t& a, item_t& b, std::vector<item_t*>* work) {
  return tidying_t(design, work).tidyTrack(a, b);
}

void tidyItems(design_t& design, std::vector<item_t*>& work, bool loneEnds) {
  tidying_t(design, &work).tidyWork(loneEnds);
}

namespace {

void tidyAround(design_t& design, item_t* item, const item_t* kept) {
  if (!item || isDeleted(*item)) return;
  // The list is worked from its back, so the item's neighbours come before the item.
  std::vector<item_t*> work{item};
  work.insert(work.end(), item->start.begin(), item->start.end());
  work.insert(work.end(), item->end.begin(), item->end.end());
  tidying_t(design, &work, kept).tidyWork(false);
}

}  // namespace

void tidyAroundItem(design_t& design, item_t* item) {
  tidyAround(design, item, nullptr);
}

// The neighbours are tidied, but mergeTracks and dropTracks refuse any pair that includes the held
// item.
void tidyAroundHeldItem(design_t& design, item_t* item) {
  tidyAround(design, item, item);
}

void tidyNetJunctions(design_t& design, group_t& group) {
  const deferred_delete_t deferred(design);
  std::vector<item_t*> junctions = itemsOf(group);
  std::erase_if(junctions,
                [](const item_t* item) { return classifyJunction(*item) == junction_class_t::keep; });
  // The class is worked out again for each one, since removing an earlier junction can change or
  // delete a later one.
  for (item_t* junction : junctions) tidyJunction(design, *junction, true);
}

// --- After a path was inserted ---

namespace {

bool isDanglingEnd(const design_t& design, item_t& item) {
  // Dangling means one contact above and nothing below. A root has nothing above it, so the walk
  // up in tidyInsertedItem ends there at the latest.
  if (isOutOfReach(design, item) || item.start.size() != 1 || !item.end.empty()) return false;
  if (isArea(item.kind) || item.kind == item_kind_t::bond_pad) return false;  // somebody has put it there
  if (isPadKind(item.kind) && asPad(item).component) return false;
  // A track that stays keeps a junction at its open end.
  item_t& parent = *item.start.first();
  return item.kind != item_kind_t::junction || !isTrack(parent.kind) || !isOutOfReach(design, parent);
}

}  // namespace

void tidyNetStart(design_t& design, net_t& net) {
  item_t* const start = net.root;
  if (net.isUnassigned() || !start || start->kind == item_kind_t::pad || isCopperArea(start->kind)) return;
  rerootNetAtTerminal(design, net);
  // A net without a terminal keeps its root.
  if (net.root == start || start->kind != item_kind_t::junction) return;
  if (classifyJunction(*start) == junction_class_t::keep) return;
  // Reached only when the old root is a junction that can go, so a net that merely got another
  // root is not reported here.
  tellNetChanging(design, net);
  tidyJunction(design, *start, true);
}

// Walks up from a dead end, as each removal can leave the parent dangling. If track T1, junction J
// and track T2 hang in a row from a component's pad, starting at T2 removes T2, J and T1, and the
// pad stays.
void tidyInsertedItem(design_t& design, item_t* item) {
  const deferred_delete_t deferred(design);
  while (item && isDanglingEnd(design, *item)) {
    item_t* parent = item->start.first();
    removeAndDeleteItem(design, item);
    if (parent->kind == item_kind_t::connection) {  // the item was a group of its own
      item_t* connection = parent;
      // The walk goes on in the group at the other end of the connection.
      parent = connection->start.first();
      removeAndDeleteItem(design, connection);
      if (group_t* group = std::exchange(item->group, nullptr)) freeGroup(group);
    }
    item = parent;
  }
  if (!item) return;
  if (item->kind == item_kind_t::junction) {
    tidyJunction(design, *item, true);
  } else if (isTrack(item->kind) && item->end.empty()) {
    // A track that stays with an open end gets a junction there, which enters the design only if
    // the track is in it.
    item_t* junction = createJunction(design, item->group, itemCentreLine(*item).end, item->layers.low);
    linkItems(*item, *junction);
    if (item->indexed) addItemToDesign(design, *junction);
  }
}

}  // namespace kavit
