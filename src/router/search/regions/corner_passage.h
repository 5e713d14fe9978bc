// Straight tracks at an angle through the corner between two obstacles, where no horizontal or vertical track
// fits.
#pragma once

#include <optional>

#include "design/items/item.h"

namespace kavit {

struct search_t;

struct corner_passage_t {
  // Where the track begins, at the side of the free region, and where it ends. The point itself lies half a
  // track width inside the box: at the start in the box's corner away from the region's corner, at the end in
  // the corner towards it.
  box_t start, end;
};

// Two obstacles along the border of a region, in the order in which they are met around it. `corner` holds
// the two sides that meet in the region's corner between them. Both may belong to one item: two cut-outs of
// the board, or the ends of a bent keep-out.
std::optional<corner_passage_t> cornerPassage(search_t& search, const item_part_t& before,
                                              const item_part_t& after, const box_t& region, int corner,
                                              int layer);

}  // namespace kavit
