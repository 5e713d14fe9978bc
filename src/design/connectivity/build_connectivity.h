// Turns what a file says (tracks, vias, pads, areas) into nets: finds what touches, makes junctions, groups
// and the tree of contacts.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

// Before that: a junction where a connection ends. Two that lay on each other are one now.
void addJunctionOnce(design_t& design, net_t& net, point_t at, int layer);

void buildAllNetGroups(design_t& design);
void buildNetGroups(design_t& design, net_t& net);

}  // namespace kavit
