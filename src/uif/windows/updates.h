// From damage to the call of a window's update actions. Requests only set flags and queue an event, so that
// many become one update, and an update action is never entered from its own drawing.
#pragma once

#include <optional>

#include "uif/windows/window.h"

namespace kavit::uif {

// A part of the view must be drawn again, without being cleared.
void uifAddDamage(UIFwindow_t& window, UIFrect_t rect);
void uifRequestWindowUpdate(UIFwindow_t& window, bool clear);
// The device has lost a rectangle, or all of it.
void uifRequestExposeUpdate(UIFwindow_t& window, std::optional<UIFrect_t> rect);
// An update that found its actions disabled waits for this.
void postWaitingUpdate(const UIFwindow_t& window);

// These two call the application at once; the window may be gone afterwards.
void uifFlushPendingUpdates(UIFwindowId_t id);
// The grid and the update actions, for an area that has been cleared already.
void uifPanExposed(UIFwindowId_t id, const UIFrect_t& area);

void startUpdates();

}  // namespace kavit::uif
