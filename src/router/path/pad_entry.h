// Lets routes leave pads and vias straight instead of along their edge.
#pragma once

#include "design/items/item.h"
#include "router/path/path_record.h"

namespace kavit {

struct router_t;

// The path starts at the target item and ends at the source item.
void straightenPadEntries(router_t& router, path_t& path, item_t& source, item_t& target);

}  // namespace kavit
