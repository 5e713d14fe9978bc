// Moves a junction so that the tracks that end on it stay orthogonal or diagonal. Mitring and drags at 45
// degrees are built on it.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// A track that ends on the junction, and how it follows: it runs from its far end to `end`, and a piece at 45
// degrees leads from there to the junction unless both are at the same place.
struct corner_leg_t {
  item_t* track = nullptr;
  point_t farEnd, end;
};
std::vector<corner_leg_t> legsAfterMove(const item_t& junction, point_t to);

// The junction itself stays, whatever is tidied around it.
void moveCorner(design_t& design, item_t& junction, point_t to);

// A track whose run equals its rise.
bool isDiagonalTrack(const item_t& item);
// A straight track at none of the angles that these moves know.
inline bool isAtOddAngle(const item_t& item) {
  return item.kind == item_kind_t::angled_track && !isDiagonalTrack(item);
}

}  // namespace kavit
