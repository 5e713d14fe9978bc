// Justifying and measuring texts of several lines, in the text settings of the selected viewport.
#pragma once

#include <string_view>
#include <vector>

#include "uif/types.h"

namespace kavit::uif {

// In the world, y up.
struct text_extents_t {
  UIFrect_t box;
  std::vector<UIFrect_t> lines;  // empty ones included
};

// The text is laid out at `at` and measured from `start`. With an `end` other than -1 it stops with the line
// that holds that index, and the last box ends behind that character.
text_extents_t uifTextExtents(std::string_view text, UIFpoint_t at, int start = 0, int end = -1);
// The same for the text that a window would draw.
text_extents_t uifTextExtents(UIFwindowId_t windowId, std::string_view text, UIFpoint_t at, int start,
                              int end);

// For what is measured before the window draws its next text. UIF_OK or UIF_NOT_FOUND.
int uifSetTextJustification(UIFwindowId_t windowId, int justification);

void uifApplyBarChar();
void resetTextSettings();

}  // namespace kavit::uif
