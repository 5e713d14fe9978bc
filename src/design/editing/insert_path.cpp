#include "design/editing/insert_path.h"

#include <algorithm>

#include "design/connectivity/circle_guard.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/groups.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "geometry/nearest_point.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

// --- Where the path is attached ---

// A junction between the track and what lies at its end; it becomes the root if the track was one.
item_t* junctionAtEnd(design_t& design, item_t& track, contact_side_t side, point_t point) {
  item_t* neighbour = (side == AT_START ? track.start : track.end).first();
  if (neighbour && isPointItem(neighbour->kind)) return neighbour;
  item_t* junction = createJunction(design, track.group, point, track.layers.low);
  if (neighbour) {
    insertBetween(*junction, *neighbour, track);
    return junction;
  }
  attachAtSide(side, track, *junction);
  if (side == AT_START) handOverRoots(track, junction);
  return junction;
}

// Where another path enters the area already: what they share is then found and folded.
item_t* junctionOf(const item_t& area, point_t point) {
  item_t* junction = nullptr;
  forEachContact(area, [&](item_t& other, contact_side_t) {
    if (other.kind == item_kind_t::junction && referencePoint(other) == point) junction = &other;
    return junction != nullptr;
  });
  return junction;
}

item_t* attachPoint(design_t& design, item_t& item, point_t point) {
  if (isPointItem(item.kind)) return &item;
  if (!isTrack(item.kind)) {
    if (item_t* junction = junctionOf(item, point)) return junction;
    item_t* junction = createJunction(design, item.group, point, item.layers.low);
    linkItems(item, *junction);
    return junction;
  }
  const line_t line = itemCentreLine(item);
  if (point == line.start) return junctionAtEnd(design, item, AT_START, point);
  if (point == line.end) return junctionAtEnd(design, item, AT_END, point);
  return splitTrackAt(design, item, point);
}

// A path may end on the very track that its start has just split.
item_t& pieceAt(item_t& junction, item_t& split, point_t point) {
  item_t* piece = &split;
  forEachContact(junction, [&](item_t& other, contact_side_t) {
    if (!isTrack(other.kind) || !pointOnEdge(point, asTrack(other).edge)) return false;
    piece = &other;
    return true;
  });
  return *piece;
}

// --- Joining two groups ---

// Where a piece has to stay, the rest of its way does, too: it would end in the open.
bool leavesArea(const design_t& design, const std::vector<item_t*>& way) {
  return std::ranges::any_of(way, [&](item_t* item) { return !itemWithinArea(design, *item); });
}

// Takes away what led from the removed connection to b and now ends in the open.
void trimToItem(design_t& design, item_t& b) {
  group_t& group = *b.group;
  const auto mustStay = [&](item_t& item) {
    return &item == &b || isFixedOrHeld(item) || item.end.size() != 1 ||
           item.end.first()->kind == item_kind_t::connection || item.kind == item_kind_t::bond_pad ||
           (isPadKind(item.kind) && asPad(item).component);
  };
  std::vector<item_t*> trimmed;
  item_t* root = group.root;
  circle_guard_t circle(*root);
  while (!mustStay(*root)) {
    trimmed.push_back(root);
    root = root->end.first();
    if (circle.closedAt(root)) return;
  }
  if (leavesArea(design, trimmed)) return;
  if (isTrack(root->kind) && root->start.first())
    root = insertJunctionBetween(design, *root, *root->start.first());
  for (item_t* item : trimmed) removeAndDeleteItem(design, item);
  group.root = root;
}

void joinGroups(design_t& design, item_t& a, item_t& b) {
  item_t* connection = b.group->root->start.first();
  if (connection && connection->kind == item_kind_t::connection) {
    item_t* from = connection->start.first();
    removeAndDeleteItem(design, connection);
    trimToItem(design, b);
    if (from) {
      const fix_state_t state = a.fixState;
      setObjectFixState(design, a, fix_state_t::fixed);
      tidyInsertedItem(design, from);
      setObjectFixState(design, a, state);
    }
  }
  rerootAtItem(design, b);
  mergeGroups(*a.group, b.group);
}

// --- Closing a loop ---

// The tracks and vias from an item up towards a, as far as nothing else hangs on them.
std::vector<item_t*> unsharedRun(const design_t& design, item_t* item, const item_t& a) {
  std::vector<item_t*> run;
  circle_guard_t circle(*item);
  do {
    const bool routing = isRouting(item->kind);
    if (item == &a || item->end.size() > 1 || item->start.size() > 1 || isFixedOrHeld(*item)) break;
    if (!routing && item->kind != item_kind_t::junction) break;
    if (routing) run.push_back(item);
    item = item->start.first();
  } while (item && !circle.closedAt(item));
  return leavesArea(design, run) ? std::vector<item_t*>() : run;
}

// The old way from b to a, which the path replaces.
std::vector<item_t*> runToReplace(const design_t& design, const item_t& a, const item_t& b) {
  const item_t* from = &b;
  if (b.kind == item_kind_t::junction && b.start.size() == 1 && isCopperArea(b.start.first()->kind))
    from = b.start.first();
  for (item_t* parent : from->start)
    if (std::vector<item_t*> run = unsharedRun(design, parent, a); !run.empty()) return run;
  return {};
}

// --- The path itself ---

void linkPath(item_t& a, const std::vector<item_t*>& path, item_t& b) {
  item_t* last = &a;
  for (item_t* item : path) {
    item->group = a.group;
    linkItems(*last, *item);
    last = item;
  }
  if (contactSide(*last, b) == NOT_ATTACHED) linkItems(*last, b);
}

// Between items that meet already.
void dropEmptyTracks(design_t& design, std::vector<item_t*>& path) {
  std::erase_if(path, [&](item_t* item) {
    if (!isStraightTrack(item->kind) || asTrack(*item).edge.start != asTrack(*item).edge.end) return false;
    removeAndDeleteItem(design, item);
    return true;
  });
}

// What became of the path; neighbours that were merged count once.
void resolvePath(std::vector<item_t*>& path) {
  std::vector<item_t*> resolved;
  for (item_t* item : path) {
    item_t* now = resolveReplacedItem(item);
    if (now && (resolved.empty() || resolved.back() != now)) resolved.push_back(now);
  }
  path = std::move(resolved);
}

}  // namespace

void insertPathItems(design_t& design, item_t& itemA, item_t& itemB, point_t atA, point_t atB,
                     std::vector<item_t*>& path) {
  const deferred_delete_t deferred(design);
  item_t& a = *attachPoint(design, itemA, atA);
  item_t& b = *attachPoint(design, isDeleted(itemB) ? pieceAt(a, itemB, atB) : itemB, atB);
  if (&a == &b) {  // it leads back to where it started and joins nothing
    for (item_t* item : path) removeAndDeleteItem(design, item);
    path.clear();
    return;
  }

  dropEmptyTracks(design, path);
  rerootAtItem(design, a);
  const bool joins = a.group != b.group;
  std::vector<item_t*> replaced;
  if (joins)
    joinGroups(design, a, b);
  else
    replaced = runToReplace(design, a, b);
  linkPath(a, path, b);
  if (joins) tidyNetJunctions(design, *a.group);
  unrouteItems(design, replaced);
  tidyAroundItem(design, &a);
  tidyAroundItem(design, &b);
  resolvePath(path);
}

void joinGroupsBy(design_t& design, item_t& itemA, item_t& itemB, point_t atA, point_t atB,
                  std::vector<item_t*>& path) {
  const deferred_delete_t deferred(design);
  const bool areAreas = isCopperArea(itemA.kind) && isCopperArea(itemB.kind);
  item_t &a = areAreas ? itemA : *attachPoint(design, itemA, atA),
         &b = areAreas ? itemB : *attachPoint(design, itemB, atB);
  require(a.group != b.group);
  rerootAtItem(design, a);
  item_t* connection = b.group->root->start.first();
  item_t* from = nullptr;
  if (connection && connection->kind == item_kind_t::connection) {
    from = connection->start.first();
    removeAndDeleteItem(design, connection);
  }
  rerootAtItem(design, b);
  mergeGroups(*a.group, b.group);
  dropEmptyTracks(design, path);
  linkPath(a, path, b);
  for (item_t* item : {&b, &a, from})
    if (item && !isDeleted(*item)) tidyJunction(design, *item, false);
  resolvePath(path);
}

}  // namespace kavit
