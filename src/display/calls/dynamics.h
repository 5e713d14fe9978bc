// Rubber bands: a figure that the device itself moves with the pointer. The calls come in the order in which
// they stand here.
// The programs here call nothing of this.
#pragma once

#include <span>

#include "device/input/echo.h"
#include "display/types.h"

namespace kavit {

void dspDynInit();
// The point against which the moving figure's coordinates are taken.
void dspDynDefPos(point_t p);
// What is drawn between these two moves as a whole.
void dspDynMovStart();
void dspDynMovEnd();
// The lines that stretch. With `update` the device writes their last places back into `lines`, which must
// live until the rubber band ends.
void dspDynLines(std::span<dyn_line_t> lines, bool update);
// The figure was defined at `defining` and is first shown at `drawing`.
void dspDynBegin(point_t defining, point_t drawing, bool modeGrid, bool move);

}  // namespace kavit
