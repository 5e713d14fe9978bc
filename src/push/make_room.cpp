// Makes room around one item, and around all items of a new route.
#include "push/make_room.h"

#include <algorithm>

#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/measuring/touching_items.h"
#include "geometry/grid.h"
#include "push/push_commit.h"
#include "push/push_neighbours.h"
#include "push/push_relation.h"
#include "push/push_settle.h"

namespace kavit {

namespace {

// gridBelow leaves a coordinate unchanged exactly when it lies on the grid.
bool onGrid(coord_t coordinate, coord_t grid) {
  return gridBelow(coordinate, grid) == coordinate;
}

// The records of an item that are boxes of copper.
template <class Visitor>
bool forEachBox(item_t& item, Visitor&& visit) {
  // Stops at the first box for which the visitor returns true and passes that on, so it works as a
  // search. The item is a record itself and comes before its parts.
  if (item.selfContained && visit(static_cast<item_part_t&>(item))) return true;
  return std::ranges::any_of(item.parts,
                             [&](item_part_t* part) { return part->selfContained && visit(*part); });
}

// Two items are too close when any pair of their boxes is an obstacle that violates its clearance.
// The number of neighbours is fixed before contacts are added, so the added ones are not followed
// further, and the loop goes by index because adding can move the vector.
bool isCrowded(push_engine_t& push, item_t& item) {
  std::vector<item_t*> close = findTouchingItems(push.design(), item);
  // Where the end of a track is too close, what it ends on stands for it.
  for (size_t i = 0, count = close.size(); i < count; ++i)
    if (isTrack(close[i]->kind))
      for (item_t* end : listContacts(*close[i]))
        if (std::ranges::find(close, end) == close.end()) close.push_back(end);
  for (item_t* other : close) {
    const bool tooClose = forEachBox(item, [&](item_part_t& part) {
      return forEachBox(*other, [&](item_part_t& otherPart) {
        const push_relation_t relation = classifyNeighbour(push, part, otherPart);
        return relation.kind == push_relation_kind_t::obstacle && relation.violates;
      });
    });
    if (tooClose) return true;
  }
  return false;
}

}  // namespace

// Being off the grid is reason enough for a via, and for a track that has room to settle; only
// then do the neighbours count.
bool itemNeedsPushAside(push_engine_t& push, item_t& item) {
  const board_rules_t& rules = push.design().rules;
  const frame_box_t core = itemPushExtent(push, item);
  if (item.kind == item_kind_t::via) {
    if (!onGrid(core.front, rules.viaGrid)) return true;
  } else if (!onGrid(core.front, rules.trackGrid)) {
    // It can settle on the grid where it is long enough.
    if (gridAbove(core.low, rules.trackGrid) < gridBelow(core.high, rules.trackGrid)) return true;
    // Comes into play for an item with fewer than two grid lines along its length: with a grid of
    // 10, low 12 and high 27 give 20 on both sides. If it touches something that is not unfixed it
    // is left alone, even when crowded.
    const bool tied = forEachContact(
        item, [](const item_t& other, contact_side_t) { return other.fixState != fix_state_t::unfixed; });
    if (tied) return false;
  }
  return isCrowded(push, item);
}

namespace {

// The item finds the best place between what it can reach on both sides, and its neighbours make room there.
void pushBothWays(push_engine_t& push, item_t& item, push_axis_t axis, int budget) {
  setPushAxis(push, axis);
  if (!itemNeedsPushAside(push, item)) return;
  push_node_t& node = pushNodeOf(push, item);
  const coord_t clearance = itemPushClearance(push.design(), item).lower;
  const auto advance = [&] {
    // The target lies beyond the item's own front by its margin and clearance. After the reversal
    // the same expression serves the other side.
    pushNodeTo(push, node, node.core.front + node.parts.front().frontMargin + clearance, PUSH_DEPTH, budget);
  };
  advance();
  reversePushDirection(push);
  advance();
  // Nothing is committed unless what was reached on both sides fits together. The nodes are freed
  // either way, so `node` must not be used after that.
  if (profilesCompatible(node)) {
    settleBothDirections(push, node);
    commitPush(push, &node);
  }
  freePushNodes(push);
}

// The item stays. Its neighbours on one side move when all of them can.
void pushOneWay(push_engine_t& push, item_part_t& item, push_axis_t axis, bool reversed, int budget) {
  setPushAxis(push, axis);
  if (reversed) reversePushDirection(push);
  push_node_t& node = makePushNode(push, item, push_node_kind_t::pad, 1);
  pushNodeTo(push, node, node.core.front, PUSH_DEPTH, budget);
  // A profile that falls short of the item's front means that some neighbour could not give way,
  // and then this side is given up as a whole.
  if (node.forward.lowest() >= node.core.front) {
    // Only one side was pushed, but settling works on both, so the other gets the item's own
    // extent and front as its limit.
    node.other.reset(node.core.low, node.core.high, node.core.front);
    settleBothDirections(push, node);
    commitPush(push, nullptr);
  }
  freePushNodes(push);
}

// Each side is pushed and committed by itself, so one can make room even where the other cannot.
void pushAwayFrom(push_engine_t& push, item_part_t& item, push_axis_t axis, int budget) {
  pushOneWay(push, item, axis, false, budget);
  pushOneWay(push, item, axis, true, budget);
}

}  // namespace

void pushItemAside(push_engine_t& push, item_part_t& part, int budget) {
  // A push along x may delete the item, and the loop still looks at it before y, so deletions wait
  // until this goes out of scope.
  const deferred_delete_t deferred(push.design());
  item_t& item = *part.item;
  const bool stays = !part.master || item.kind == item_kind_t::pad || isFixedOrHeld(item);
  for (const push_axis_t axis : {push_axis_t::x, push_axis_t::y}) {
    // A track is pushed only along the axis that it runs across; vias and pads take both, and
    // other kinds neither.
    const bool track = push_frame_t{axis}.runsAcrossPush(item.kind);
    if (!track && item.kind != item_kind_t::via && item.kind != item_kind_t::pad) continue;
    if (isDeleted(item)) return;
    if (stays)
      pushAwayFrom(push, part, axis, budget);
    else
      pushBothWays(push, item, axis, budget);
  }
}

// --- Routes ---

namespace {

// Where the route ends it stays in place.
class held_end_t {
 public:
  // A null end holds nothing. Where both ends are one item, the second holder saves `held`, but it
  // is destroyed first, so the first one still restores the true state.
  explicit held_end_t(item_part_t* end) : item_(end ? end->item : nullptr) {
    if (!item_) return;
    state_ = item_->fixState;
    setObjectFixState(*item_, fix_state_t::held);
  }
  held_end_t(const held_end_t&) = delete;
  held_end_t& operator=(const held_end_t&) = delete;
  ~held_end_t() {
    if (item_) setObjectFixState(*item_, state_);
  }

 private:
  item_t* item_;
  fix_state_t state_ = fix_state_t::unfixed;
};

}  // namespace

// Works through two lists: list2 has the items still waiting, list1 those dealt with. The route
// goes in as the first and comes back as the second.
void pushAroundRoute(push_engine_t& push, std::vector<item_t*>& route, item_part_t* endA, item_part_t* endB,
                     item_t* excludedA, item_t* excludedB) {
  design_t& design = push.design();
  const deferred_delete_t deferred(design);
  // Declared after `deferred` and so released before it, while the items they point to still
  // exist.
  const held_end_t holdA(endA), holdB(endB);
  setPushListHead(push, push_state_t::list2, route);
  // The result is dropped on purpose: this empties list1, so that it collects only what is handled
  // below.
  takePushList(push, push_state_t::list1);
  for (item_part_t* end : {endB, endA})
    if (end && end->kind == item_kind_t::via) pushItemAside(push, *end);

  // A reference, because the list changes while the loop runs; a copy would never become empty.
  const std::vector<item_t*>& waiting = push.operation().lists[2];
  while (!waiting.empty()) {
    item_t& item = *waiting.back();
    // Moved before anything else, so the loop advances for items that are not pushed, too. Fixed
    // and excluded ones get no room made but still belong to the route that is returned.
    setPushListState(design, item, push_state_t::list1);
    if (item.fixState == fix_state_t::unfixed && &item != excludedA && &item != excludedB)
      pushItemAside(push, item);
  }
  route = takePushList(push, push_state_t::list1);
}

}  // namespace kavit
