// Connections that Autoroute leaves open for a reason that the user can take away.
#pragma once

#include "tools/left_over.h"

namespace kavit {

struct design_t;

// Whether a net has pads that tracks at that angle cannot enter, as their components are turned otherwise.
bool hasPadsShutBy(const design_t& design, int angle);

left_over_t whyOpen(const design_t& design);

}  // namespace kavit
