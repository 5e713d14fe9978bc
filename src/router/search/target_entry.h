// The last step of a search: from a region of free space into a target.
#pragma once

#include "router/search/regions/region_perimeter.h"
#include "router/search/search_node.h"

namespace kavit {

struct search_t;

// Offers the nodes by which a target on the region's border is reached. `from` is the region's marker or what
// the search started from; the neighbours are those along the border, null when there are none.
void enterTarget(search_t& search, item_part_t& from, const box_t& region, const side_contact_t& contact,
                 const side_contact_t* previous, const side_contact_t* next, int layer);

// The same through a gap that no grid line leads through: straight to the middle of a pin behind it, as ways
// leave such a pin.
void enterPinBehindGap(search_t& search, item_part_t& from, const side_contact_t& gap, int layer);

}  // namespace kavit
