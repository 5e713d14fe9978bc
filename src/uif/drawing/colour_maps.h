// What a new viewport of a window or dialogue gets from the application's colour settings.
#pragma once

#include "display/display.h"

namespace kavit::uif {

void uifApplyColourMap(view_id viewport);
void uifApplyPlanes(view_id viewport);
void resetColourMaps();

}  // namespace kavit::uif
