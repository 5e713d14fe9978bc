// Via sites that are only free once other routing gives way. They are looked for where the user allows errors
// and has set a price for such vias.
#pragma once

#include "router/search/current_net.h"
#include "router/search/search_node.h"
#include "router/search/vias/via_obstacles.h"

namespace kavit {

struct search_t;

// Returns how many sites there are.
int offerCrossingSites(search_t& search, search_marker_t& region, const via_type_t& type,
                       const via_surroundings_t& around);

}  // namespace kavit
