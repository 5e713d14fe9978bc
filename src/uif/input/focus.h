// Where the pointer is. Keys and buttons go to the viewport under it.
#pragma once

#include "uif/core/viewport_records.h"

namespace kavit {

// Brings a viewport and all that it lies in to the front.
void UIFraiseViewport(view_id stream);

namespace uif {

struct focus_t {
  UIFrecordClass recordClass = UIFrecordClass::none;
  int id = UIF_NONE;  // for a scroll bar or a title bar, that of its owner
  view_id stream = 0;
  UIFwindowId_t topWindow = UIF_NONE;
};
const focus_t& currentFocus();

// Whether the pointer is in this viewport or in one inside it.
bool isEntered(view_id stream);
// The top-level viewport under the pointer; 0 when there is none.
view_id outermostEntered();

// The pointer is now in this viewport, or with 0 in none: sends the leave and enter events.
void pointerEntered(view_id stream);
// Sends the leave events to it and to the viewports in it that hold the pointer.
void leaveViewport(view_id stream);
// Before a viewport closes: it is left, loses the focus, and loses its record.
void detachViewport(view_id stream);

void resetFocus();

}  // namespace uif
}  // namespace kavit
