// Gives signals the time that the delay rules of their net ask for. The search finds short ways; where a pin
// would get the signal too early, the tracks on its way are led in loops.
#pragma once

namespace kavit {

struct design_t;
struct net_t;
struct router_t;

// Whether the net has a least delay somewhere, and loops would harm nothing: some boards want no tracks
// across a layer.
bool mayTuneDelays(const router_t& router, const net_t& net);
// For a net that is routed completely; others stay as they are. Its tracks may be new ones afterwards. False
// when there is not enough room.
bool tuneDelays(design_t& design, net_t& net);

}  // namespace kavit
