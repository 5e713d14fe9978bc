// The table that shows the rows of a list that are in sight, and the scroll bars that go with it.
#pragma once

#include "uif/dialogues/lists.h"
#include "widgets/widgets.h"

namespace kavit::uif {

void uifBuildTable(UIFdlgItem_t& list, view_id view);
void uifBuildScrollBar(const UIFdlgItem_t& bar, view_id view);

// These two take an option list as well. The first counts the rows again.
void uifRedrawList(UIFdlgItem_t& list);
void uifRedrawRow(const list_place_t& place);
void uifRedrawColumn(const UIFdlgItem_t& list, int column);
// Scrolls and shows it; false when the list is at its end already. `heldPart` of its bar is under the button.
bool uifScrollTable(UIFdlgItem_t& list, int rows, wgt_part_kind_t heldPart = 0);
void uifDrawSliders(const UIFdlgItem_t& list, wgt_part_kind_t heldPart = 0);

// A cell in sight is a part of the table.
UIFlistCell_t cellOfPart(const UIFdlgItem_t& list, wgt_part_kind_t part);
std::optional<wgt_part_kind_t> partOfCell(const UIFdlgItem_t& list, UIFlistCell_t cell);
// How many characters of its text lie to the left of the cell.
int textOffsetOf(const list_place_t& place);

// Null when the bar has no list.
UIFdlgItem_t* listOfScrollBar(const UIFdlgItem_t& bar);

// The way that the centre of a slider can go, downwards from `top`.
struct slider_track_t {
  coord_t top = 0, travel = 0;
  wgt_slider_t slider;  // where it stands for the list's top row
};
slider_track_t sliderTrackOf(const UIFdlgItem_t& bar);

}  // namespace kavit::uif
