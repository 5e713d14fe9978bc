// Ways that meet copper of their own net before they end. They may as well end there.
#pragma once

namespace kavit {

struct design_t;
struct net_checkpoint_t;
struct net_t;

// Tracks that lie where some of `lasting` did stay: somebody may have laid a power net twice for its current.
void cutRings(design_t& design, net_t& net, const net_checkpoint_t* lasting = nullptr);

}  // namespace kavit
