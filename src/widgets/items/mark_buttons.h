// Check boxes and radio buttons: a mark with a label to its right.
#pragma once

#include "widgets/parts/item_parts.h"

namespace kavit {

// From anchor, text, colour, state and pickable.
void wgtCreateCheckBox(const wgt_item_desc_t& desc);
void wgtSetCheckBoxState(view_id view, int item, wgt_item_state_t state);
void wgtSetCheckBoxPickable(view_id view, int item, bool on);
// For the check boxes that are made in this dialogue from now on.
void wgtSetCheckBoxSize(view_id view, coord_t size);

void wgtCreateRadioButton(const wgt_item_desc_t& desc);
void wgtSetRadioButtonState(view_id view, int item, wgt_item_state_t state);
void wgtSetRadioButtonPickable(view_id view, int item, bool on);
void wgtSetRadioButtonSize(view_id view, coord_t size);

}  // namespace kavit
