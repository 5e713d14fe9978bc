// Finds what the user points at: for drags, selecting and queries.
#pragma once

#include <initializer_list>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// Where on the item the point lies. The order counts: of two items on one layer the smaller one wins.
enum class picked_place_t {
  connectionEnd = 0,
  connection = 1,
  via = 2,
  trackStart = 3,  // of the track as stored
  trackEnd = 4,
  trackMiddle = 5,
  other = 6,
  nothing = 7,
};

class kind_set_t {
 public:
  constexpr kind_set_t(std::initializer_list<item_kind_t> kinds) {
    for (const item_kind_t kind : kinds) bits_ |= 1u << static_cast<int>(kind);
  }
  // This kind and all that follow it.
  static constexpr kind_set_t from(item_kind_t first) {
    kind_set_t kinds{};
    kinds.bits_ = ~0u << static_cast<int>(first);
    return kinds;
  }
  constexpr void add(item_kind_t kind) { bits_ |= 1u << static_cast<int>(kind); }
  constexpr bool has(item_kind_t kind) const { return bits_ >> static_cast<int>(kind) & 1; }

 private:
  uint32_t bits_ = 0;
};

struct picked_item_t {
  picked_place_t place = picked_place_t::nothing;
  item_t* item = nullptr;
};
// The nearest visible item no farther away than the tolerance. Connections hide everything else; what lies on
// upper layers of the display comes first. Power planes are never picked.
picked_item_t pickNearestItem(const design_t& design, point_t point, coord_t tolerance, kind_set_t kinds);
// With the tolerance of the design's view.
picked_item_t pickNearestItem(const design_t& design, point_t point, kind_set_t kinds);
// Whether routing is seen there that cannot be picked, because its layers are inactive.
bool isOnInactiveRouting(const design_t& design, point_t point);

}  // namespace kavit
