// One turn for every net.
#pragma once

#include <vector>

#include "design/items/item.h"
#include "design/settings/tool_options.h"

namespace kavit {

struct router_t;

// Whether nets may cross each other for a while, and find new ways where they do.
bool settlesConflicts(const tool_options_t& options);

void sweepNets(router_t& router, const std::vector<net_t*>& nets, int effortMode);

}  // namespace kavit
