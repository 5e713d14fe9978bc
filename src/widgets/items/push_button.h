// Push buttons: plain ones, the default button, and the button of an option menu.
#pragma once

#include "widgets/parts/item_parts.h"

namespace kavit {

// From box, text, colour, indicator, isDefault, state and pickable.
void wgtCreatePushButton(const wgt_item_desc_t& desc);
// A button has no look for disabled and selected at once; that state changes nothing.
void wgtSetPushButtonState(view_id view, int item, wgt_item_state_t state);
void wgtSetPushButtonPickable(view_id view, int item, bool on);

}  // namespace kavit
