// Connections that Autoroute leaves open for a reason that the user can take away.
#pragma once

#include <string>

namespace kavit {

struct design_t;

// Whether a net has pads that tracks at that angle cannot enter, as their components are turned otherwise.
bool hasPadsShutBy(const design_t& design, int angle);

// How many of what is selected stay open, and why, in a few words for the message line. Empty when there is
// nothing to tell.
std::string whyOpen(const design_t& design);

}  // namespace kavit
