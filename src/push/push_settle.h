// Turns what pushed nodes could do into where they go: each as far as the one before it needs, and no
// farther.
#pragma once

#include <span>

#include "push/push_nodes.h"

namespace kavit {

// False where the first push and the one in the opposite direction left no room between them.
bool profilesCompatible(const push_node_t& node);
// One profile between how far the node must go and how far it can.
void mergePushProfiles(push_engine_t& push, push_node_t& node);
// Unless the user wants routing to follow contours, a node moves as a whole: as far as it gets everywhere.
void flattenNodeProfiles(const push_engine_t& push, push_node_t& node);

// The nodes of the chain have to clear the node where it goes.
void projectNodeClearances(const push_engine_t& push, const push_node_t& node,
                           std::span<push_node_t* const> chain);
// Settles the forward chain, the nearest first. Nodes that nothing requires to move lose their profile.
void finishPushNodes(push_engine_t& push);
void settlePushNode(push_engine_t& push, const push_node_t& node);
void settleBothDirections(push_engine_t& push, push_node_t& node);

}  // namespace kavit
