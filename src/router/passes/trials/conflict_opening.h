// Turns conflicts into open connections, where a run may leave none.
#pragma once

#include <unordered_set>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// Whether anything is that may go.
bool isInConflict(design_t& design, const net_t& net);

// Takes ways out of the nets until nothing is in conflict any more: net by net, first the one whose way is in
// the way of most others. With `others` only conflicts with these nets count.
void openConflicts(design_t& design, const std::vector<net_t*>& nets,
                   const std::unordered_set<const net_t*>* others = nullptr);

}  // namespace kavit
