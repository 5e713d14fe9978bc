// The picture that stands on the screen while the editor starts.
#pragma once

#include "screen/windows.h"

namespace kavit::launcher {

// Opens it in the middle of the screen, above all other windows. It takes no input.
screen::window_id_t showSplash();

}  // namespace kavit::launcher
