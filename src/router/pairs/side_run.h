// The stretch on which a net can run beside another one. Where its ends lie elsewhere than beside those of
// its guide, a search leads them to it.
#pragma once

#include <vector>

#include "router/pairs/offset_route.h"

namespace kavit {

// The longest one on which nothing is too close; empty when that is less than half of the guide.
route_segments_t clearRunBeside(design_t& design, net_t& net, const std::vector<guide_track_t>& guide);

}  // namespace kavit
