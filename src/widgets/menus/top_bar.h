// The top bar: the strip of menu titles along a window's upper edge. It asks the framework for its entries.
// At most one entry of all top bars is highlighted.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "widgets/menus/menu_entry.h"
#include "widgets/parts/item_parts.h"

namespace kavit {

void wgtSetTopBarCallback(std::function<std::vector<wgt_menu_entry_t>(view_id)> entries);
void wgtSetTopBarPickDisabled(bool on);

// An empty pane, selected; 0 when it cannot be opened.
view_id wgtCreateTopBar(view_id window);
// Makes the parts without drawing them.
void wgtBuildTopBar(view_id view);
// Builds it again and redraws it, when its entries have changed.
void wgtRefreshTopBar(view_id view);
// Builds it again for the pane's new size.
void wgtResizeTopBar(view_id view);
void wgtRedrawTopBar(view_id view);
// The viewport that was selected before is selected afterwards.
void wgtCloseTopBar(view_id view);

// Draws an entry anew.
void wgtResetTopBarItem(view_id view, int entry);
void wgtClearTopBarHighlight(view_id view);
// In whichever top bar has it.
void wgtClearTrackedTopBarHighlight();
// These two hold until the top bar is built again.
void wgtSetTopBarEntryPickable(view_id view, int entry, bool on);
void wgtDeleteTopBarEntry(view_id view, int entry);
// Moves the highlight to the entry under the point.
void wgtScanTopbar(view_id view, point_t point);
std::optional<int> wgtPickTopBarItem(view_id view, point_t point);

}  // namespace kavit
