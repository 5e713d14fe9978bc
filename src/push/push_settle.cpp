/*
 * Reduces the two profiles of a pushed node, how far it can go (forward) and how far it must
 * (other), to a single final one. Along the chain a node is merged first and then raises the
 * requirements of the nodes after it, so a requirement is complete when its node's turn comes. The
 * settled flag marks a forward profile as final: such a node is neither merged again nor raised
 * further. The chain has to be sorted by the back of the cores, because the search for affected
 * nodes stops at the first one out of reach.
 */
#include "push/push_settle.h"

#include <algorithm>
#include <cstdlib>

#include "geometry/grid.h"

namespace kavit {

// Compares the cells that share a stretch across the push; a limit equal to the requirement still
// passes. A limit of 40 over 0 to 100 fails against a requirement of 50 over 80 to 120.
bool profilesCompatible(const push_node_t& node) {
  if (node.settled || node.other.empty()) return true;
  const push_profile_t &most = node.forward, &least = node.other;
  for (size_t m = 0; m < most.cells.size(); ++m)
    for (size_t l = 0; l < least.cells.size(); ++l) {
      const coord_t from = most.cells[m].coordinate, otherFrom = least.cells[l].coordinate;
      // Equal starts are tested apart because a cell without length, say from 5 to 5, fails both
      // strict comparisons.
      const bool overlap = from == otherFrom || (from < least.cellEnd(l) && otherFrom < most.cellEnd(m));
      if (overlap && most.cells[m].level < least.cells[l].level) return false;
    }
  return true;
}

namespace {

coord_t nearestLevel(const push_profile_t& profile, coord_t position) {
  coord_t distance = MAXCOORD;
  for (const profile_cell_t& cell : profile.cells)
    distance = std::min(distance, std::abs(cell.level - position));
  return distance;
}

}  // namespace

void mergePushProfiles(push_engine_t& push, push_node_t& node) {
  if (node.settled) return;
  push_profile_t &most = node.forward, &least = node.other;
  const coord_t position = node.core.front;
  // Without a limit the requirement itself becomes the path. The requested value belongs to the
  // forward profile and has to survive the copy.
  if (most.empty()) {
    const coord_t requested = most.requested;
    most = least;
    most.requested = requested;
  } else if (least.empty()) {
    // Nothing holds it back.
  } else if (push.operation().shielding && push.design().options.contour) {
    // Takes one of the two whole instead of a path between them, and a tie keeps the limit. With
    // the core front at 100, a requirement at 110 wins over a limit at 130.
    if (nearestLevel(least, position) < nearestLevel(most, position)) most.cells = least.cells;
  } else {
    most.cells = smoothestBetween(least, most, position, node.grid);
  }
  least.cells.clear();
  node.settled = true;
}

// The limit shrinks to its lowest level and the requirement grows to its highest, so the one
// remaining cell suits the whole width. Limits of 30, 20 and 40 become 20.
void flattenNodeProfiles(const push_engine_t& push, push_node_t& node) {
  if (push.design().options.contour) return;
  if (!node.forward.empty()) {
    // The level has to be read before the resize drops the cells it may come from.
    const coord_t level = node.forward.lowest();
    node.forward.cells.resize(1);
    node.forward.cells.front().level = level;
  }
  if (!node.other.empty()) {
    const coord_t level = node.other.highest();
    node.other.cells.resize(1);
    node.other.cells.front().level = level;
  }
}

// --- What a node requires of others ---

namespace {

// From core to core, when one stands ahead of the other or beside it. Negative: no rule.
struct separations_t {
  coord_t ahead = -1, low = -1, high = -1;
};

// Takes the largest distance that any pair of parts asks for. A front margin of 10, a back margin
// of 8 and a spacing of 5 give 23 ahead. Sideways the facing margins count: the high side of b
// against the low side of a, and the reverse.
separations_t nodeSeparations(const design_t& design, const push_node_t& a, const push_node_t& b) {
  separations_t apart;
  const item_t &itemA = a.item(), &itemB = b.item();
  const auto extendBy = [&](const push_part_t& p, const push_part_t& q, coord_t spacing) {
    apart.ahead = std::max(apart.ahead, p.frontMargin + q.backMargin + spacing);
    apart.low = std::max(apart.low, q.highMargin + p.lowMargin + spacing);
    apart.high = std::max(apart.high, p.highMargin + q.lowMargin + spacing);
  };
  const bool vias = itemA.kind == item_kind_t::via && itemB.kind == item_kind_t::via;
  // Stands before the layer and net test, so it also holds for vias of one net or on separate
  // layers.
  if (vias && !design.rules.stackedVias) extendBy(a.parts.front(), b.parts.front(), 0);
  // Copper of one net may touch, but drills may not.
  const bool drills = isPadKind(itemA.kind) && isPadKind(itemB.kind);
  if (!itemA.layers.meets(itemB.layers) || (itemA.net() == itemB.net() && !drills)) return apart;
  for (size_t i = a.firstShape(); i < a.parts.size(); ++i)
    for (size_t j = b.firstShape(); j < b.parts.size(); ++j) {
      const push_part_t &p = a.parts[i], &q = b.parts[j];
      if (!p.item->layers.meets(q.item->layers)) continue;
      const coord_t spacing = itemPairSpacing(design, *p.item, *q.item);
      if (spacing >= 0) extendBy(p, q, spacing);
    }
  return apart;
}

// Needs a non-empty forward profile in a. All comparisons are strict, so a node exactly at the
// required distance does not conflict.
bool nodesConflict(const push_node_t& a, const push_node_t& b, const separations_t& apart) {
  if (apart.ahead < 0 || b.core.back >= a.forward.highest() + apart.ahead) return false;
  const auto reaches = [&](coord_t from, coord_t to, coord_t level) {
    for (size_t i = 0; i < a.forward.cells.size(); ++i)
      if (a.forward.cells[i].coordinate - apart.low < to && from < a.forward.cellEnd(i) + apart.high &&
          level < a.forward.cells[i].level + apart.ahead)
        return true;
    return false;
  };
  // Tests b where earlier requirements already take it, or where it lies if there are none.
  const push_profile_t& required = b.required();
  if (required.empty()) return reaches(b.core.low, b.core.high, b.core.back);
  for (size_t i = 0; i < required.cells.size(); ++i)
    if (reaches(required.cells[i].coordinate, required.cellEnd(i), required.cells[i].level)) return true;
  return false;
}

// Raises what b has to reach, but nowhere beyond what it can.
void requireClearance(const push_node_t& a, push_node_t& b, const separations_t& apart) {
  if (b.other.empty()) b.other.reset(b.core.low, b.core.high, b.core.back);
  for (size_t i = 0; i < a.forward.cells.size(); ++i) {
    // Rounds outwards on the grid of b, so that snapping cannot eat into the distance. With a grid
    // of 10, a cell from 100 to 200 at level 45 and separations of 23, the stretch is 70 to 230 at
    // level 70.
    const coord_t lo = gridBelow(a.forward.cells[i].coordinate - apart.low, b.grid);
    const coord_t hi = gridAbove(a.forward.cellEnd(i) + apart.high, b.grid);
    const coord_t level = gridAbove(a.forward.cells[i].level + apart.ahead, b.grid);
    for (size_t j = 0; j < b.forward.cells.size(); ++j) {
      const coord_t from = std::max(lo, b.forward.cells[j].coordinate),
                    to = std::min(hi, b.forward.cellEnd(j));
      if (from <= to) b.other.raise(from, to, level, b.forward.cells[j].level);
    }
  }
}

// All of its copper. The item's own record may be no more than a drill.
push_part_t wholeOf(const push_node_t& node) {
  // Only the front and back margins and the extent are widened; the low and high margins remain
  // those of the first part.
  push_part_t whole = node.parts.front();
  for (const push_part_t& part : node.parts) {
    whole.frontMargin = std::max(whole.frontMargin, part.frontMargin);
    whole.backMargin = std::max(whole.backMargin, part.backMargin);
    whole.extent.low = std::min(whole.extent.low, part.extent.low);
    whole.extent.high = std::max(whole.extent.high, part.extent.high);
  }
  return whole;
}

}  // namespace

void projectNodeClearances(const push_engine_t& push, const push_node_t& node,
                           std::span<push_node_t* const> chain) {
  if (node.kind == push_node_kind_t::axial_track || node.forward.empty()) return;
  const push_part_t own = wholeOf(node);
  const coord_t largest = push.operation().largestMargin;
  const coord_t clearance = itemPushClearance(push.design(), *own.item).lower;
  const coord_t front = node.forward.highest() + own.frontMargin + clearance;
  for (push_node_t* other : chain) {
    // Valid as long as no back margin exceeds the largest margin. With a front of 115 and a
    // largest margin of 20, the search ends at a core back of 135.
    if (other->core.back >= front + largest) break;  // and all after it
    if (other == &node || other->settled || other->forward.empty()) continue;
    const push_part_t theirs = wholeOf(*other);
    if (other->core.back - theirs.backMargin >= front || theirs.extent.low >= own.extent.high + clearance ||
        own.extent.low >= theirs.extent.high + clearance)
      continue;
    const separations_t apart = nodeSeparations(push.design(), node, *other);
    if (nodesConflict(node, *other, apart)) requireClearance(node, *other, apart);
  }
}

void finishPushNodes(push_engine_t& push) {
  const std::vector<push_node_t*>& chain = push.operation().forwardChain;
  for (size_t i = 0; i < chain.size(); ++i) {
    push_node_t& node = *chain[i];
    if (node.required().empty()) {
      node.forward.cells.clear();
      continue;
    }
    // The merge has to come first, since the projection reads the forward profile as the final
    // place of the node. Only later nodes are passed on, as the earlier ones had their turn.
    mergePushProfiles(push, node);
    projectNodeClearances(push, node, std::span(chain).subspan(i + 1));
  }
}

void settlePushNode(push_engine_t& push, const push_node_t& node) {
  projectNodeClearances(push, node, push.operation().forwardChain);
  finishPushNodes(push);
}

void settleBothDirections(push_engine_t& push, push_node_t& node) {
  // Merged once, before either direction, so that both chains clear the same path. The push is
  // left reversed on return.
  mergePushProfiles(push, node);
  settlePushNode(push, node);
  reversePushDirection(push);
  settlePushNode(push, node);
}

}  // namespace kavit
