// Turns what a file says (tracks, vias, pads, areas) into nets: finds what touches, makes junctions, groups
// and the tree of contacts.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

void buildAllNetGroups(design_t& design);
void buildNetGroups(design_t& design, net_t& net);

}  // namespace kavit
