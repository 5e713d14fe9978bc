// Resolve Crosstalk: moves tracks away from those in which they cause too much noise.
#pragma once

#include <vector>

#include "tools/left_over.h"

namespace kavit {

class push_engine_t;
struct net_t;

// Works on the selected tracks of those nets that are over their allowance. In ten passes the distance to
// their inducers rises to the optimum spacing between tracks; what is fixed stays, and no rule is broken.
// Returns those nets that are over their allowance still.
left_over_t resolveCrosstalk(push_engine_t& push, const std::vector<net_t*>& nets);

}  // namespace kavit
