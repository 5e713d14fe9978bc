/*
 * Keeps the tail as a list of handles from the start object outwards and looks the items up at
 * each use. extend and discard re-root the net at the start object before they change the chain,
 * and move the open connection along with its end. settle and join hand the chain over to the
 * tidying code, which may replace or delete items, so pointers are resolved again after each such
 * step. Both leave an empty tail: settle with a new start object, join with none.
 */
#include "tools/route/route_tail.h"

#include <algorithm>

#include "design/connectivity/circle_guard.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/insert_path.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/tidying.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "tools/rings.h"

namespace kavit {

item_t* route_tail_t::start() const {
  return design_.store.find(start_);
}

item_t* route_tail_t::end() const {
  return items_.empty() ? start() : design_.store.find(items_.back());
}

item_t* route_tail_t::connection() const {
  item_t* connection = design_.store.find(connection_);
  return connection && !isDeleted(*connection) ? connection : nullptr;
}

std::vector<item_t*> route_tail_t::joints() const {
  std::vector<item_t*> joints;
  // Handles of the tail must stay live: the item is used without a null test, so nothing else may
  // delete items of the tail while it lasts.
  for (const item_handle_t handle : items_)
    if (item_t* item = design_.store.find(handle); item->kind == item_kind_t::junction)
      joints.push_back(item);
  return joints;
}

bool route_tail_t::contains(const item_t& item) const {
  return std::ranges::count(items_, design_.store.handle(&item)) > 0;
}

box_t route_tail_t::box() const {
  box_t box;
  for (const item_handle_t handle : items_) extendBoxByBox(design_.store.find(handle)->box, box);
  return box;
}

void route_tail_t::startAt(item_t* item) {
  start_ = item ? design_.store.handle(item) : item_handle_t{};
  items_.clear();
}

void route_tail_t::setConnection(item_t* connection) {
  connection_ = connection ? design_.store.handle(connection) : item_handle_t{};
}

// The net must hang from the start object: only then a connection may go on from any item of its group.
void route_tail_t::moveConnection(item_t& from, item_t& to) {
  item_t* open = connection();
  if (open && contactSide(from, *open) != NOT_ATTACHED) replaceContactRedrawn(design_, *open, from, to);
}

void route_tail_t::extend(const std::vector<item_t*>& items, point_t to) {
  rerootAtItem(design_, *start());
  // Remembered because end() moves on with each append, while the connection still hangs here.
  item_t& before = *end();
  const auto append = [this](item_t& item) {
    linkItems(*end(), item);
    addItemToDesign(design_, item);
    items_.push_back(design_.store.handle(&item));
  };
  // From start S, a way of track, via, track becomes track, via, track, junction, each linked to
  // the one before, and the connection moves from S to that junction. A way that ends in a via
  // gets no junction.
  for (item_t* item : items) append(*item);
  if (isTrack(end()->kind)) append(*createJunction(design_, before.group, to, end()->layers.low));
  moveConnection(before, *end());
}

void route_tail_t::resumeAt(item_t& item) {
  startAt(&item);
  rerootAtItem(design_, item);
  // Once the net hangs from the new item, the near end of the connection is the one at its start.
  if (const item_t* open = connection()) moveConnection(*open->start.first(), item);
}

void route_tail_t::discard() {
  if (items_.empty()) return;
  rerootAtItem(design_, *start());
  // The connection must move before the items go, or it would be left attached to one that is
  // deleted.
  moveConnection(*end(), *start());
  for (const item_handle_t handle : std::exchange(items_, {}))
    removeAndDeleteItem(design_, design_.store.find(handle));
}

void route_tail_t::settle() {
  if (items_.empty()) return;
  // Tidying may delete the very items that `last` and `work` point to. Deferring that keeps them
  // readable until the end of the function.
  const deferred_delete_t deferred(design_);
  item_t* last = end();
  std::vector<item_t*> work{start()};
  for (const item_handle_t handle : items_) work.push_back(design_.store.find(handle));
  rerootAtItem(design_, *last);
  tidying_t(design_, &work, last).tidyWork(false);
  if (!isDeleted(*last) && classifyJunction(*last) == junction_class_t::onPointItem)
    tidyJunction(design_, *last, false);
  // Resolved here and again below, as both the tidying and the cutting of a ring can replace the
  // item. The outcome may be no start object, so callers test for it.
  last = resolveReplacedItem(last);
  if (last) cutRing(design_, *last);
  startAt(resolveReplacedItem(last));
}

bool route_tail_t::liesBeyondConnection(const item_t& item) const {
  const item_t* open = connection();
  circle_guard_t circle(item);
  // Walks the start links towards the root. An item lies beyond the connection if the walk passes
  // through it; the guard ends the walk where the links run in a circle.
  for (const item_t* at = item.start.first(); at && !circle.closedAt(at); at = at->start.first())
    if (at == open) return true;
  return false;
}

// A path takes away the connection that leads to its second end.
void route_tail_t::join(item_t& reached) {
  const deferred_delete_t deferred(design_);
  item_t& from = *start();
  const point_t at = referencePoint(from);
  rerootAtItem(design_, from);
  // Asked only after re-rooting at `from`, since the walk gives the side of the connection only
  // when the root is there.
  const bool leadsToFrom = liesBeyondConnection(reached);
  item_t &a = leadsToFrom ? reached : from, &b = leadsToFrom ? from : reached;
  std::vector<item_t*> noPath;
  // What leads elsewhere, such as a rail that other pads are to join, was laid by somebody.
  (a.group == b.group ? insertPathItems : joinGroupsBy)(design_, a, b, at, at, noPath);
  // Where the route ran along older tracks, it lies on them, and ends of these may be left. A group may have
  // gone with an old way.
  for (item_t* end : {&a, &b}) {
    tidyAroundItem(design_, resolveReplacedItem(end));
    if (item_t* left = resolveReplacedItem(end)) cutRing(design_, *left);
    if (const item_t* left = resolveReplacedItem(end)) tidyNetJunctions(design_, *left->group);
  }
  startAt(nullptr);
}

}  // namespace kavit
