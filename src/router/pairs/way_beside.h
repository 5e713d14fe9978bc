// Looks for a way of a net that keeps near another one wherever the board leaves room for that: round what
// stands beside the guide, and back. Nothing else moves.
#pragma once

#include "design/items/item.h"
#include "router/pairs/route_loops.h"

namespace kavit {

struct search_t;
struct terminal_route_t;

// Between two pins of the search's current net. Empty where there is none.
route_segments_t findWayBeside(const search_t& search, const terminal_route_t& guide, const pad_item_t& start,
                               const pad_item_t& end);

}  // namespace kavit
