// A widget has one part for each state that it can show. The families name theirs here, and build and switch
// them alike.
#pragma once

#include <array>
#include <functional>

#include "widgets/parts/item_parts.h"

namespace kavit::widgets {

constexpr wgt_part_kind_t NO_LOOK = -1;

// The kinds for normal, selected, disabled, and disabled and selected.
using state_parts_t = std::array<wgt_part_kind_t, 4>;

// Inside an update. `draw` sends the orders of a part, or gives it a callback.
void openStateParts(int item, const state_parts_t& kinds, wgt_item_state_t shown,
                    const std::function<void(wgt_item_state_t, dtl_resource_t&)>& draw);
// Inside an update: a part that is never shown and covers the box with the background.
dtl_resource_t& openGroundPart(int item, wgt_part_kind_t kind, const box_t& box, bool pickable);
// A state without a look changes nothing. The first of these does not draw.
void markState(view_id view, int item, const state_parts_t& kinds, wgt_item_state_t state);
void showState(view_id view, int item, const state_parts_t& kinds, wgt_item_state_t state);

}  // namespace kavit::widgets
