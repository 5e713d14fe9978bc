// Turns diagonal tracks, or arcs where the user works with curved routes, back into orthogonal ones.
#pragma once

#include <vector>

#include "design/items/item.h"
#include "tools/left_over.h"

namespace kavit {

struct design_t;

left_over_t unmitreSelectedNets(design_t& design);
// What is selected of the nets. Where a whole diagonal has no room for a corner, its halves are tried.
left_over_t unmitreNets(design_t& design, const std::vector<net_t*>& nets);

}  // namespace kavit
