/*
 * Keeps the working records of a push: nodes that hold an item's centre line or centre in push
 * coordinates, and parts that hold the reach of its copper around that. Nodes come from a pool
 * that belongs to the operation, and items point back to theirs through pushNode, so extents are
 * read from the node while there is one and from the geometry otherwise. Everything stored depends
 * on the frame, so turning the direction converts the records in place, while changing the axis
 * discards them. Freeing the nodes first detaches the items and then tidies what the push has
 * changed or abandoned.
 */
#include "push/push_nodes.h"

#include <algorithm>
#include <utility>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/reroot.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "runtime/failures/failure.h"

namespace kavit {

// --- What an operation keeps ---

push_node_t& push_engine_t::operation_t::newNode() {
  // The pool holds pointers, so a node keeps its address when the vector grows, and chains, parts
  // and items may refer to it. A reused node still has its former kind, core and grid until
  // makePushNode sets them.
  if (used_ == nodes_.size()) nodes_.push_back(std::make_unique<push_node_t>());
  push_node_t& node = *nodes_[used_++];
  node.forward.cells.clear();
  node.other.cells.clear();
  node.settled = false;
  node.parts.clear();
  return node;
}

void push_engine_t::operation_t::itemDeleted(item_t& item) {
  item.pushNode = nullptr;
}

// Called when item.pushState already has its new value. An item with a state other than none
// stands in exactly the list of that state, and the erase relies on finding it there.
void push_engine_t::operation_t::pushStateChanged(item_t& item, push_state_t before) {
  std::vector<item_t*>& left = lists[static_cast<size_t>(before)];
  if (before != push_state_t::none) left.erase(std::ranges::find(left, &item));
  if (item.pushState != push_state_t::none) lists[static_cast<size_t>(item.pushState)].push_back(&item);
}

void push_engine_t::operation_t::designClosing() {
  for (std::vector<item_t*>& list : lists) list.clear();
  forwardChain.clear();
  backwardChain.clear();
  changed.clear();
  abandoned.clear();
  forgetNodes();
}

// --- Frame ---

void setPushAxis(push_engine_t& push, push_axis_t axis) {
  // The stored cores, extents and margins are in the old coordinates, so they have to go before
  // the axis changes.
  freePushNodes(push);
  push.operation().frame = {axis, false};
}

namespace {

void reverseBox(frame_box_t& box) {
  // Negating u swaps the roles of the two ends, so that front stays the larger one: front 30 and
  // back 10 become front -10 and back -30.
  box.front = -std::exchange(box.back, -box.front);
}

}  // namespace

void reversePushDirection(push_engine_t& push) {
  push_engine_t::operation_t& operation = push.operation();
  operation.frame.reversed = !operation.frame.reversed;
  operation.forwardChain.swap(operation.backwardChain);
  for (size_t i = 0; i < operation.nodeCount(); ++i) {
    push_node_t& node = operation.node(i);
    reverseBox(node.core);
    // A settled node keeps its two profiles in their places, but their levels change sign like the
    // others.
    if (!node.settled) std::swap(node.forward, node.other);
    node.forward.negate();
    node.other.negate();
    for (push_part_t& part : node.parts) {
      reverseBox(part.extent);
      std::swap(part.frontMargin, part.backMargin);
    }
  }
}

// --- Nodes ---

namespace {

// A record's box. Pads and vias reach at least as far as the tracks that end on them.
frame_box_t reachOf(const push_engine_t& push, const item_part_t& part) {
  const push_frame_t& frame = push.operation().frame;
  if (!isPadKind(part.kind)) return frame.rectToPushFrame(part.box);
  const design_t& design = push.design();
  const point_t at = asPad(*part.item).position;
  box_t box = part.box;
  forEachContact(*part.item, [&](const item_t& other, contact_side_t) {
    if (!isTrack(other.kind) || !part.layers.contains(other.layers.low)) return false;
    // Half the width is rounded up, so a track 25 wide reaches 13 from the centre, plus the
    // excess.
    const coord_t reach = (asTrack(other).width + 1) / 2 + trackExcess(design, part.kind, other.layers.low);
    extendBoxByBox({{at.x - reach, at.y - reach}, {at.x + reach, at.y + reach}}, box);
    return false;
  });
  return frame.rectToPushFrame(box);
}

void addPart(push_engine_t& push, push_node_t& node, item_part_t& item) {
  push_part_t& part = node.parts.emplace_back();
  part.node = &node;
  part.item = &item;
  part.extent = reachOf(push, item);
  // Margins tell how far the copper reaches beyond the core, so node.core must be set before. With
  // the core's front at 100 and the extent's at 130, frontMargin is 30. Limits found for the
  // copper are turned into positions of the core by subtracting it.
  part.frontMargin = part.extent.front - node.core.front;
  part.backMargin = node.core.back - part.extent.back;
  part.lowMargin = node.core.low - part.extent.low;
  part.highMargin = part.extent.high - node.core.high;
  coord_t& largest = push.operation().largestMargin;
  largest = std::max({largest, part.frontMargin, part.backMargin});
}

}  // namespace

push_node_t& pushNodeOf(push_engine_t& push, item_part_t& item) {
  const board_rules_t& rules = push.design().rules;
  const push_frame_t& frame = push.operation().frame;
  switch (item.kind) {
    case item_kind_t::junction:
      return makePushNode(push, item, push_node_kind_t::junction, rules.trackGrid);
    case item_kind_t::pad:
    case item_kind_t::bond_pad:
      return makePushNode(push, item, push_node_kind_t::pad, 1);
    case item_kind_t::via: {
      push_node_t& node = makePushNode(push, item, push_node_kind_t::via, rules.viaGrid);
      // Only a node made for the via as a whole is entered in the item. One made for a single
      // record stays unknown to findPushSubRecord, as do the nodes of junctions and pads.
      if (item.master) item.item->pushNode = &node;
      return node;
    }
    case item_kind_t::x_track:
    case item_kind_t::y_track: {
      const auto kind =
          frame.runsAlongPush(item.kind) ? push_node_kind_t::axial_track : push_node_kind_t::cross_track;
      push_node_t& node = makePushNode(push, item, kind, rules.trackGrid);
      item.item->pushNode = &node;
      return node;
    }
    default:
      programFailure();
  }
}

push_node_t& makePushNode(push_engine_t& push, item_part_t& item, push_node_kind_t kind, coord_t grid) {
  // If the item already has a node, this is that node's core, not one measured anew.
  const frame_box_t core = itemPushExtent(push, item);
  push_node_t& node = push.operation().newNode();
  node.kind = kind;
  node.core = core;
  node.grid = grid;
  addPart(push, node, item);
  // A padstack whose main record has no shape of its own gets a part for each record that has one,
  // behind the main record at the front.
  if (item.master && isPadKind(item.kind) && !item.ownsShape)
    for (item_part_t* part : item.item->parts)
      if (part->ownsShape) addPart(push, node, *part);
  return node;
}

namespace {

// A junction on copper areas that only a stub leads to any more: the areas join at the other end of the stub
// if they reach there.
void slideOnArea(push_engine_t& push, item_t& junction) {
  if (isDeleted(junction)) return;
  const contact_counts_t counts = countContacts(junction);
  if (counts.areas == 0 || counts.tracks != 1 || counts.points > 0 || isFixedOrHeld(junction)) return;
  item_t& stub = *soleAttachedTrack(junction);
  item_t* end = (contactSide(stub, junction) == AT_START ? stub.end : stub.start).first();
  if (!end || !isPointItem(end->kind) || isFixedOrHeld(stub)) return;
  const point_t to = referencePoint(*end);
  // One area that does not contain the far end is enough to keep the stub, since the junction's
  // connection to it would be lost.
  const bool leavesArea = forEachContact(junction, [to](const item_t& other, contact_side_t) {
    return isCopperArea(other.kind) && !pointInCopper(to, other);
  });
  if (leavesArea) return;
  design_t& design = push.design();
  rerootAtItem(design, *end);
  removeAndDeleteItem(design, &stub);
  relinkContacts(design, junction, *end, RELINK_CONNECTIONS | RELINK_ALL);
  hangFromRoot(design, *end);  // areas that it was attached to before may stand above it
  removeAndDeleteItem(design, &junction);
  forwardDeletedItems(design, junction, *end);
}

}  // namespace

void freePushNodes(push_engine_t& push) {
  push_engine_t::operation_t& operation = push.operation();
  operation.forwardChain.clear();
  operation.backwardChain.clear();
  for (size_t i = 0; i < operation.nodeCount(); ++i) {
    push_node_t& node = operation.node(i);
    // The item may meanwhile point to another node, or never have pointed to this one. Pointers
    // that do lead here must go before the nodes are reused, or itemPushExtent would return a
    // stranger's core.
    if (node.item().pushNode == &node) node.item().pushNode = nullptr;
  }
  operation.forgetNodes();
  operation.narrowSteps.clear();
  tidyItems(push.design(), operation.changed);
  // Junctions slide before the abandoned ones are tidied. An earlier step may have deleted some of
  // them, which slideOnArea checks first.
  for (item_t* junction : operation.abandoned) slideOnArea(push, *junction);
  tidyItems(push.design(), operation.abandoned, true);
}

// Takes over the item's present end points and box after it has changed. The margins stay as they
// were, and the profiles lose what lies outside the new range across the push.
void updatePushRecordFromItem(push_engine_t& push, push_node_t& node) {
  const push_frame_t& frame = push.operation().frame;
  const line_t line = itemEndPoints(node.item());
  node.core = frame.pushFrameRect(line.start, line.end);
  node.parts.front().extent = frame.rectToPushFrame(node.item().box);
  node.forward.trim(node.core.low, node.core.high);
  node.other.trim(node.core.low, node.core.high);
}

// The extent of the centre line, without any width. In a push to the right, an x track from (10,
// 5) to (40, 5) gives back 10, front 40 and low and high 5; a pad or via gives a single point.
frame_box_t itemPushExtent(const push_engine_t& push, const item_part_t& part) {
  const item_t& item = *part.item;
  if (item.pushNode) return item.pushNode->core;
  const push_frame_t& frame = push.operation().frame;
  if (isPadKind(item.kind)) return frame.pushFrameRect(asPad(item).position, asPad(item).position);
  if (item.kind == item_kind_t::x_track || item.kind == item_kind_t::y_track) {
    const edge_t& edge = asTrack(item).edge;
    return frame.pushFrameRect(edge.start, edge.end);
  }
  const point_t centre = boxCentre(part.box);
  return frame.pushFrameRect(centre, centre);
}

// Returns null if the item has no node or the node has no part for this very record. The pointer
// leads into node.parts, so it holds only until parts are added or the node is reused.
push_part_t* findPushSubRecord(const item_part_t& item) {
  push_node_t* node = item.item->pushNode;
  if (!node) return nullptr;
  const auto found = std::ranges::find(node->parts, &item, [](const push_part_t& part) { return part.item; });
  return found == node->parts.end() ? nullptr : &*found;
}

frame_box_t partPushExtent(const push_engine_t& push, const item_part_t& item) {
  if (const push_part_t* part = findPushSubRecord(item)) return part->extent;
  return reachOf(push, item);
}

// --- Lists ---

void setPushListHead(push_engine_t& push, push_state_t list, const std::vector<item_t*>& items) {
  takePushList(push, list);
  // Goes from last to first because pushStateChanged appends and takePushList reads from the back:
  // a, b, c is kept as c, b, a and taken as a, b, c again.
  for (size_t i = items.size(); i-- > 0;)
    if (!isDeleted(*items[i])) setPushListState(push.design(), *items[i], list);
}

std::vector<item_t*> takePushList(push_engine_t& push, push_state_t list) {
  const std::vector<item_t*>& members = push.operation().lists[static_cast<size_t>(list)];
  // Copied first, since setting the state to none removes each item from the very list that is
  // being read.
  std::vector<item_t*> taken(members.rbegin(), members.rend());
  for (item_t* item : taken) setPushListState(push.design(), *item, push_state_t::none);
  return taken;
}

void rememberForTidy(push_engine_t& push, item_t* item) {
  // Accepts null and deleted items and ignores them. The same item may be entered more than once;
  // the list waits for freePushNodes.
  if (item && !isDeleted(*item)) push.operation().changed.push_back(item);
}

}  // namespace kavit
