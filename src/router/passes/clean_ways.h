// Where pins are joined twice, and one of the ways is in conflict but not the run's to change, the other one
// must stay, too: once it was taken out, the net would seem complete.
#pragma once

#include <functional>
#include <unordered_set>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// The tracks and vias of such clean ways. Whoever asks tells what stays in any case.
std::unordered_set<const item_t*> cleanWaysBesideConflicts(design_t& design, const net_t& net,
                                                           const std::function<bool(item_t&)>& stays);

}  // namespace kavit
