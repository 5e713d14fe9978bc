// Commands that change what is selected: fix, unfix, unroute, width, tidy. Menus and batch jobs call them.
// What lies outside the routing area or on inactive layers stays as it is.
#pragma once

namespace kavit {

struct design_t;
class push_engine_t;

void fixSelectedItems(design_t& design);
void unfixSelectedItems(design_t& design);
// How many tracks and vias are left for a layer that is not active.
int unrouteSelection(design_t& design);
// Gives tracks the width that the user has chosen. Neighbours stay where they are: where there is no room, a
// track keeps its width.
void changeWidthOfSelection(push_engine_t& push);
void tidySelectedNets(design_t& design);  // removes what leads nowhere
void minconTree(design_t& design);        // the shortest open connections for the selected nets

}  // namespace kavit
