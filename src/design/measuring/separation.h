// How far apart the copper of two items is, where the narrowest place lies, and whether that is enough.
#pragma once

#include <array>

#include "design/items/item.h"

namespace kavit {

struct design_t;

struct item_gap_t {
  coord_t distance = NO_DISTANCE;  // negative: they overlap or one lies inside the other
  point_t point;                   // in the middle of the narrowest place
  edge_t first, second;            // the edges that form it
};
// The shapes of two records, whatever their layers. `corner`: a side code that decides between equal
// candidates.
item_gap_t itemSeparation(const item_part_t& a, const item_part_t& b, int corner = 0,
                          coord_t enough = NO_DISTANCE);
// Whether copper of the item touches the record's shape on a layer that both share.
bool copperTouches(const item_t& item, const item_part_t& shape);
coord_t pointItemDistance(point_t point, const item_t& item);
point_t nearestOutlinePoint(point_t point, const item_t& area);

// Layer by layer, for the layers that both share.
struct separation_t {
  item_t* other = nullptr;
  bool bondLength = false;  // a wire bond that is too short or too long; `other` is the wire itself
  std::array<coord_t, 256> required, actual;
  std::array<point_t, 256> point;
};
// True when no layer is short of its rule. factor multiplies the rules.
bool measureSeparation(const design_t& design, item_part_t& a, item_t& b, separation_t& result,
                       int factor = 1);
// The same answer without the figures; stops at the first layer that is short. A track that may lie beside a
// boundary only has to keep its distance from it there.
bool itemsSeparated(const design_t& design, item_part_t& a, item_t& b, int factor = 1,
                    bool mayLieBeside = false);

}  // namespace kavit
