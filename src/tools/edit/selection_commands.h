// Commands that change what is selected: fix, unfix, unroute, width, tidy. Menus and batch jobs call them.
// What lies outside the routing area or on inactive layers stays as it is.
#pragma once

#include "tools/left_over.h"

namespace kavit {

struct design_t;
class push_engine_t;

left_over_t fixSelectedItems(design_t& design);
left_over_t unfixSelectedItems(design_t& design);
left_over_t unrouteSelection(design_t& design);
// Gives tracks the width that the user has chosen. Neighbours stay where they are: where there is no room, a
// track keeps its width.
left_over_t changeWidthOfSelection(push_engine_t& push);
// Removes what leads nowhere. Returns loose ends from which a connection goes on.
left_over_t tidySelectedNets(design_t& design);
void minconTree(design_t& design);  // the shortest open connections for the selected nets

}  // namespace kavit
