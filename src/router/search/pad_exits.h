// Pads and bond pads that stand at an angle: a track leaves them the way they point, straight until it is
// past the copper, and some of them only through certain sides.
#pragma once

#include <array>

#include "design/items/item.h"
#include "router/search/regions/region_perimeter.h"

namespace kavit {

struct search_t;

struct pad_exits_t {
  int sides = 0;        // as if the pad were not turned
  double rotation = 0;  // of the copper, in degrees
  bool mirrored = false;
  std::array<int, 4> angles{};  // by side; 0: closed
};
pad_exits_t padExitAngles(const item_t& pad);
std::array<int, 4> exitAngleList(int sides, double rotation, bool mirrored);

// False when the store is full.
bool seedOddAnglePad(search_t& search, item_t& pad);
// The ways from a region of free space, or from what the search started from, to such a pad on some sides of
// its border.
void enterOddAnglePad(search_t& search, item_part_t& from, const box_t& region, item_part_t& target,
                      int sides, int layer);
// The same to all target pads of turned components next to the region. The boxes of their neighbours may hide
// them from its border.
void enterTurnedPadsNear(search_t& search, item_part_t& from, const box_t& region, int layer);

// The copper of one of a pad's records around its centre, as if the component were not turned.
box_t unturnedPadExtent(item_t& pad, const item_part_t& part);
// Where a track that leaves through a side, 0 to 3, is so far past that copper.
point_t padSideExit(item_t& pad, const item_part_t& part, int side, coord_t past);

}  // namespace kavit
