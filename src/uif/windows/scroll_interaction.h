// Presses and drags on a window's scroll bars become calls of its scroll actions.
#pragma once

#include "uif/windows/window.h"
#include "widgets/parts/part_kinds.h"

namespace kavit::uif {

// Lets the slider follow the pointer, or with `resize` stretch from the press to it, until the button is
// released. UIF_NO_SCROLL_BAR or UIF_NO_LIMITS when there is nothing to drag.
int startThumbDrag(const UIFwindow_t& window, bool vertical, bool resize);
// The arrow or trough of this bar that the button is held on; 0 for none.
wgt_part_kind_t heldScrollPart(view_id bar);
// The bar is about to close.
void endScrollInteraction(view_id bar);

void startScrollInteraction();

}  // namespace kavit::uif
