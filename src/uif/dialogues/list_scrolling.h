// The scroll bar of a list under the pointer: steps, held arrows that repeat, and the dragged slider. The
// application hears UIF_LIST_SCROLLED once, when the button is released.
#pragma once

#include "uif/dialogues/item.h"
#include "uif/events.h"
#include "widgets/widgets.h"

namespace kavit::uif {

void startListScrolling();

// True when the list moved.
bool pressScrollBar(UIFdlgItem_t& bar, wgt_part_kind_t part, const UIFevent_t& event);
// The press is being held.
void startScrollRepeat(const UIFevent_t& event);
// These two do nothing without a press. The second neither draws nor tells.
void releaseScrollBar();
void abandonScrolling();

}  // namespace kavit::uif
