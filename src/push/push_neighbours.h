// Asks a node how far it can advance when whatever is pushable ahead of it gives way, too. Nothing on the
// board changes: the answer stands in the profiles and in the chain of pushed nodes.
#pragma once

#include "push/push_nodes.h"

namespace kavit {

constexpr coord_t NO_FLOOR = MINCOORD;
// How many items may push each other in a row.
constexpr int PUSH_DEPTH = 10000;
// What the user's effort, 0 to 10, allows; nothing while pushing is off.
int pushBudget(const tool_options_t& options);

// At every place across the push the node's forward profile tells how far it gets on its way to the position.
// Neighbours beyond the depth limit do not count at all; without budget they stay where they are.
void pushNodeTo(push_engine_t& push, push_node_t& node, coord_t position, int depthLimit, int budget,
                coord_t floor = NO_FLOOR);

}  // namespace kavit
