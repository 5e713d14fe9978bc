// The coordinates of the pointer that the device can show in a corner of a window.
// The programs here call nothing of this.
#pragma once

#include "uif/windows/window.h"

namespace kavit::uif {

// They are shown in world units as they are: not scaled, and without offsets.
void usePlainReadout(const UIFwindow_t& window);

}  // namespace kavit::uif
