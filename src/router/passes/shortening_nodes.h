// Moves a junction or via to where its tracks are shortest together. Shortening does it between its rounds
// over the runs of a net.
#pragma once

#include "router/passes/shortening_wiring.h"

namespace kavit {

// Returns whether the node moved. A via moves on the board at once.
bool shiftNode(design_t& design, net_t& net, wiring_t& wiring, int node);

}  // namespace kavit
