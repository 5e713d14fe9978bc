// Resolve Crosstalk: moves tracks away from those in which they cause too much noise.
#pragma once

#include <vector>

namespace kavit {

class push_engine_t;
struct design_t;
struct net_t;

// Works on the selected tracks of those nets that are over their allowance. In ten passes the distance to
// their inducers rises to the optimum spacing between tracks; what is fixed stays, and no rule is broken.
// Returns how many of the nets are over their allowance still.
int resolveCrosstalk(push_engine_t& push, const std::vector<net_t*>& nets);
// Without an optimum spacing nothing moves.
bool canResolveCrosstalk(const design_t& design);

}  // namespace kavit
