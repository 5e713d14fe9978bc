// Ends conflicts between nets that found no way past each other: a connection that is open does less harm
// than a short.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct router_t;

// Takes ways out of the nets until nothing is in conflict any more, each time the one that is in the way of
// most others.
void openConflicts(router_t& router, const std::vector<net_t*>& nets);

}  // namespace kavit
