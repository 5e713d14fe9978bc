// Joins the pins of an ordered net in their order: a daisy chain through each group, from group to group.
#pragma once

#include <vector>

#include "design/ratsnest/nodes.h"

namespace kavit {

// The links that are missing. Fills in what the nodes and groups know of the order.
std::vector<ratsnest_link_t> spanOrderedNet(ratsnest_t& ratsnest);

}  // namespace kavit
