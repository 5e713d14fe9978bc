// Takes away the routing of a net that is about to be routed again.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

// What carries an error mark; when smoothing, all that is not fixed.
void ripUpForReroute(design_t& design, net_t& net);
// The way between two branches, pins or open ends of the net that the item belongs to. In a deferred bracket.
void ripUpWay(design_t& design, net_t& net, item_t& item);
// Whether a track or via may be ripped up at all.
bool ripUpCandidate(const design_t& design, item_t& item);

}  // namespace kavit
