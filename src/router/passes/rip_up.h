// Takes away the routing of a net that is about to be routed again.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

// What carries an error mark; when smoothing, all that is not fixed.
void ripUpForReroute(design_t& design, net_t& net);
// Whether a track or via may be ripped up at all.
bool ripUpCandidate(const design_t& design, item_t& item);

}  // namespace kavit
