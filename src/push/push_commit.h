// Puts settled nodes where they go: items move, tracks get steps, and what was attached stays attached.
#pragma once

#include "push/push_nodes.h"

namespace kavit {

// The chains of both directions, and the node itself if there is one. Leaves the direction reversed.
void commitPush(push_engine_t& push, push_node_t* node);
// The forward chain, the farthest first, so that nothing moves to where another still is.
void commitPushChain(push_engine_t& push);
void commitNode(push_engine_t& push, push_node_t& node);
// Where all that moves has got to its place: steps in wide tracks become as wide as those, if there is room.
void widenSteps(push_engine_t& push);

}  // namespace kavit
