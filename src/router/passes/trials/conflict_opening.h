// Turns conflicts into open connections, where a run may leave none.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// Takes ways out of the nets until nothing is in conflict any more: net by net, first the one whose way is in
// the way of most others.
void openConflicts(design_t& design, const std::vector<net_t*>& nets);

}  // namespace kavit
