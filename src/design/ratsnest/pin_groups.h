// Ordered nets: which pins are joined first, which next. A pin's order and branch come from its attributes.
#pragma once

#include "design/ratsnest/nodes.h"

namespace kavit {

// Fills ratsnest_t::groups. On the trunk and on each branch groups follow each other by their order, 2 before
// 10; pins without an order come last. A net that is not ordered is one group.
void groupPins(ratsnest_t& ratsnest);

// Junctions, vias and bond pads go with the pin that copper joins them to, else with the nearest one.
void joinPinsGroups(ratsnest_t& ratsnest);

}  // namespace kavit
