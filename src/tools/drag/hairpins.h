#pragma once

namespace kavit {

struct design_t;
struct net_t;

// Where a track turns back beside itself, so near that both legs are one piece of copper, it goes straight on
// from where they part.
void foldHairpins(design_t& design, net_t& net);

}  // namespace kavit
