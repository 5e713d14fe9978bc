// Moves a junction or via to where its tracks are shortest together. Shortening does it between its rounds
// over the runs of a net.
#pragma once

#include "router/shortening/wiring.h"

namespace kavit {

// Whether a node is a junction or via that can move at all.
bool canShift(const wiring_t& wiring, int node);
// Returns whether the node moved. A via moves on the board at once. Adds what else might make room to `met`.
bool shiftNode(design_t& design, net_t& net, wiring_t& wiring, int node, std::vector<copper_place_t>& met);

}  // namespace kavit
