// What the panes of menus and of option lists do alike: the highlight follows the pointer, and a long one
// scrolls under the pointer and by keys.
#pragma once

#include "uif/events.h"

namespace kavit::uif {

// For a wgt_menu_hit.
bool isScrollArrow(int hit);
// Forward when positive; 0 for a key that does not scroll.
int entriesScrolledBy(int key);

// Each takes an event of the pane.
void uifMenuMotion(const UIFevent_t& event);
void uifMenuScrollKeys(const UIFevent_t& event);
void redrawMenuPane(const UIFevent_t& event);

}  // namespace kavit::uif
