// What a text window shows of its page, for a program that manages that itself. Results are those of
// view_result_t.
// The programs here call nothing of this.
#pragma once

#include "device/viewports/view_id.h"

namespace kavit {

// Every `step`th line from `first` to `last`, counted from 1, is copied over the one above it.
int vddTextScroll(view_id stream, int first, int last, int step);
// The page keeps its lines: the first takes them off the window, the second paints them again.
int vddTextErase(view_id stream);
int vddTextRedraw(view_id stream);

}  // namespace kavit
