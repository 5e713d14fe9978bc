#pragma once

namespace kavit {

class known_tracks_t;
struct design_t;
struct net_t;

// Where a track turns back beside itself, so near that both legs are one piece of copper, it goes straight on
// from where they part. What was so before stays.
void foldHairpins(design_t& design, net_t& net, const known_tracks_t& before);

}  // namespace kavit
