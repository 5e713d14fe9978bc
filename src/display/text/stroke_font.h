// The built-in font. No file holds it: it is drawn with the ordinary calls, once for every height that is
// used.
#pragma once

#include "display/types.h"

namespace kavit::display {

// Makes the font in this height unless it is there. Flushes, so it is not for the stages.
void loadStrokeFont(length_t height);

}  // namespace kavit::display
