// Pulls finished routes tight: tracks take the shortest way that is clear, with pieces at 45 degrees, and end
// where the copper of their net is nearest. Nets exchange their ways where that is shorter for all together.
// The last smoothing pass ends with it.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct router_t;

void shortenRoutes(router_t& router, const std::vector<net_t*>& nets);

}  // namespace kavit
