// Conflicts part the nets of a pair: each finds its way alone, and stays there when the conflict is gone.
// Once the board is settled, this brings them together again.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct router_t;

// Pairs whose nets are both in the run are routed anew, one net beside the other, where that leaves no
// conflict and takes no long way round, or is a shorter way for both.
void bringPairsTogether(router_t& router, const std::vector<net_t*>& nets, int effortMode);
// The same after a run, for the nets that are selected.
void bringSelectedPairsTogether(router_t& router);

}  // namespace kavit
