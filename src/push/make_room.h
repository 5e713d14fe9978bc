// Whether an item is in need of room: for the operations of this room that move neighbours only then.
#pragma once

#include "push/push_nodes.h"

namespace kavit {

// Off the grid, or closer to something than the rules allow along the current axis.
bool itemNeedsPushAside(push_engine_t& push, item_t& item);

}  // namespace kavit
