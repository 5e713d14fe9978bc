// Completes what the passes leave open or in conflict: a connection takes its way first, across other nets,
// and those look for new ways around it.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct router_t;

struct left_open_t {
  int connections = 0;
  int reachable = 0;  // of them: for which there is a way as long as others give way
};

// Nothing may be in conflict on the board; nothing is afterwards. No net has more open connections in
// exchange than were closed. Ends after so many trials in a row that were in vain. Costs and score of the
// pass stay what they are.
left_open_t makeWay(router_t& router, const std::vector<net_t*>& nets, int effortMode, int patience);

}  // namespace kavit
