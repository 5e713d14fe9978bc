// The device's fonts under the ids that the framework and the application have given them.
#pragma once

#include "uif/types.h"

namespace kavit::uif {

struct font_t {
  int handle = 0;
  int width = 0, ascent = 0, descent = 0;  // pixels
};

// Null for the stroke font, the default device font and an id that was never loaded.
const font_t* uifFindFont(UIFfontId_t id);
void loadBuiltInFonts();
void resetFonts();

}  // namespace kavit::uif
