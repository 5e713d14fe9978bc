// Fans out selected pads: each one that still has a connection gets a short track and a via, from the
// footprint of its symbol or else by the sides that its pin may be left on.
#pragma once

#include "tools/left_over.h"

namespace kavit {

class footprint_options_t;
struct component_t;
struct design_t;

// A second length of 0 takes the first one. Returns pads that have got no fan-out or touch their via.
left_over_t routeFootprints(design_t& design, footprint_options_t& options);

// One of the sides that the pin with this index allows, in the component's frame; 0 when none can be chosen.
int padExitDirection(const component_t& component, int pin);

}  // namespace kavit
