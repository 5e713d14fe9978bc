// Lays tracks of another net round the selected routing of signals: of the net that the user has named, or
// else of the one in each signal's attribute `net_shield`.
#pragma once

#include <vector>

#include "tools/left_over.h"

namespace kavit {

struct net_t;
struct router_t;

// Returns nets without a new shield, and tracks of the others that have none at all beside them.
left_over_t shieldNets(router_t& router, const std::vector<net_t*>& nets);

}  // namespace kavit
