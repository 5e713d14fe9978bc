// Turns conflicts into open connections, for which others can then make way.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;
struct router_t;

// Takes ways out of the nets until nothing is in conflict any more, each time the one that is in the way of
// most others.
void openConflicts(router_t& router, const std::vector<net_t*>& nets);
// The same net by net, which may open more than it must but is quick: for the end of a run that was stopped.
void openConflictsAtOnce(design_t& design, const std::vector<net_t*>& nets);

}  // namespace kavit
