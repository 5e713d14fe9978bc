// The search works on rectangles of free space. A node is one rectangle on one layer with the point where the
// path enters it and what that costs; a marker records a region that was explored already.
#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct via_type_t;

constexpr int32_t INFINITE_COST = std::numeric_limits<int32_t>::max();

// Costs saturate instead of overflowing.
constexpr int32_t saturated(int64_t cost) {
  return static_cast<int32_t>(std::min<int64_t>(cost, INFINITE_COST));
}
constexpr int32_t addCost(int32_t a, int32_t b) {
  return saturated(int64_t{a} + b);
}

enum class node_kind_t : uint8_t {
  space = 0,
  seed = 1,
  target = 2,         // a target was reached
  push = 3,           // runs through routing that has to be pushed aside
  diagonalStart = 4,  // its entry point is taken as it is
  diagonalEnd = 7,    // free of grid and width
  via = 8,            // the possible centres of one via type, on the layer that it leads to
  smdVia = 9,         // via sites under a surface-mount pad of the source
  viaArea = 10,       // possible via centres whose sites are not worked out yet
  crossingArea = 11,  // the same, with vias that cross other routing
  targetVia = 12,     // a via that lands on a target
};
constexpr bool isSpecialNode(node_kind_t k) {
  return k >= node_kind_t::via;
}
constexpr bool isSeed(node_kind_t k) {
  return k == node_kind_t::seed || k == node_kind_t::smdVia;
}
constexpr bool isViaNode(node_kind_t k) {
  return k == node_kind_t::via || k == node_kind_t::targetVia;
}

struct search_node_t {
  double delayKey = 0;  // accumulated delay; 0 without delay rules
  box_t box;            // zero width or height is a line
  point_t entry;
  int32_t cost = 0;               // from the source to the entry point
  int32_t estimate = 0;           // with the lower bound to the nearest target
  item_part_t* origin = nullptr;  // the item or marker that the node was made from
  item_part_t* marker = nullptr;  // the explored region; of a target node: the target that was reached
  item_part_t* target = nullptr;  // nearest target; null: not estimated yet
  const via_type_t* via = nullptr;
  uint32_t pushRoom = 0;  // of a push that was not tried yet: its number in the store, from 1
  node_kind_t kind = node_kind_t::space;
  layer_t layer = 0;
  uint8_t openSides = 0;                   // side_t: where the node may still grow
  uint8_t conflict = 0;                    // 0 none, 1 or 2: the way in crosses other routing
  bool closed = false;                     // expanded
  bool tooShort = false, tooLong = false;  // against the delay window
};

// False for a line whose only open side faces across it.
constexpr bool nodeHasExtent(const search_node_t& node) {
  if (isViaNode(node.kind)) return true;
  if (node.openSides == LEFT || node.openSides == RIGHT) return node.box.ll.x != node.box.ur.x;
  if (node.openSides == BOTTOM || node.openSides == TOP) return node.box.ll.y != node.box.ur.y;
  return true;
}

// An explored region. Markers live in an index of their own that is dropped as a whole.
struct search_marker_t : item_t {
  std::vector<search_node_t*> nodes;  // whose marker it is, in the order in which they were attached
  bool touchesOtherNets = false;
  bool isTurn = false;  // the first node starts a track at an angle: no space is taken from others
  search_marker_t() : item_t(item_kind_t::search_marker) {}
};

inline bool isMarker(const item_part_t* part) {
  return part && part->kind == item_kind_t::search_marker;
}
inline search_marker_t& asMarker(item_part_t& part) {
  return static_cast<search_marker_t&>(*part.item);
}

}  // namespace kavit
