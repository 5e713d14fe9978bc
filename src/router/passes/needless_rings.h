// Ways that meet copper of their own net before they end. They may as well end there.
#pragma once

namespace kavit {

struct design_t;
struct net_t;

void cutRings(design_t& design, net_t& net);

}  // namespace kavit
