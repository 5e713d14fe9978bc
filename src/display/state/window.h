// Setting the window of the selected viewport, which also chooses its device coordinates. Shared by the
// window calls and panning.
#pragma once

#include "display/state/attribute_state.h"

namespace kavit::display {

// The shift with which a box fits the device's coordinates.
int32_t ndcShiftFor(const box_t& box);
// The box between two of the caller's points, in the world.
box_t worldBox(point_t p, point_t q);
// By which the clipping rectangle is larger than the box that must be drawn: a hundredth.
int64_t clipMarginOf(const box_t& box);

// With `fromSetWin` the window may be widened to fit the pixels. The result is the window that is shown.
box_t dspApplyWindow(point_t p, point_t q, bool fromSetWin);
// The state's declutter height and form, as an order.
void sendDeclutter();

}  // namespace kavit::display
