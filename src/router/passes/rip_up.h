// Takes away the routing of a net that is about to be routed again.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// What carries an error mark; when smoothing, all that is not fixed.
void ripUpForReroute(design_t& design, net_t& net);
// Those of the items that may go, and what hangs loose then. In a deferred bracket.
void ripUpItems(design_t& design, net_t& net, std::vector<item_t*> items);
// Whether a track or via may be ripped up at all.
bool ripUpCandidate(const design_t& design, item_t& item);

}  // namespace kavit
