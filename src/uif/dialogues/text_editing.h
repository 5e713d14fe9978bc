// Typing into the fields and the editable list cells of a displayed dialogue. One of them at a time has the
// focus; its text lives in the edit record until the focus leaves it.
//
// Ending an edit tells the application of a change, so the dialogue may be closed afterwards.
#pragma once

#include "uif/dialogues/item.h"

namespace kavit::uif {

// Ends the present edit first.
void uifFocusField(dialogue_t& dialogue, UIFresourceId_t itemId, bool scrollToEnd);
// All of the edited text, so that typing replaces it.
void uifSelectText(dialogue_t& dialogue);
void UIFstopEditText(dialogue_t& dialogue, bool redraw);
// The next field or cell that can be edited, going round, and never `from` itself; UIF_NONE when there is
// none.
UIFresourceId_t UIFnextEditItem(const dialogue_t& dialogue, UIFresourceId_t from);
// A field that has become usable takes the focus if nobody has it; one that no longer is passes it on.
void uifFocusOnSensitivity(UIFdlgItem_t& item);

void UIFeditKey(dialogue_t& dialogue, uint8_t code);
void UIFeditAtPoint(dialogue_t& dialogue, point_t point);
// Draws the cursor, after the field has been drawn.
void UIFredrawEditText(dialogue_t& dialogue);
// Tells the application if keys were typed since it was last told. Editing goes on.
void uifReportTextChange(dialogue_t& dialogue);

}  // namespace kavit::uif
