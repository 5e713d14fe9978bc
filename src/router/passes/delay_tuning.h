// Gives signals the time that the delay rules of their net ask for. The search finds short ways; where a pin
// would get the signal too early, the tracks on its way are led in loops.
#pragma once

#include <optional>

namespace kavit {

struct design_t;
struct item_t;
struct net_t;
struct router_t;

// For a net that is routed completely; others stay as they are, and all where loops do harm: some boards want
// no tracks across a layer. The net's tracks may be new ones afterwards. False when there is not enough room.
bool tuneDelays(const router_t& router, net_t& net);

// By how much signals come too early or too late, over all pins.
double missedTime(design_t& design, net_t& net);

// The first pin that gets the signal too early, and how long the way from the pin before should be.
struct early_signal_t {
  item_t *before, *pad;
  double length;
};
std::optional<early_signal_t> findEarlySignal(design_t& design, net_t& net);

}  // namespace kavit
