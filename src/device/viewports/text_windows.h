// Text viewports: each a window of its own that behaves like a small terminal. vfprintf writes into them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "device/viewports/view_id.h"

namespace kavit {

struct viewport_t;

int vclearText(view_id stream);
// From the cursor's line downwards.
int vclearTextToEnd(view_id stream);
// From the cursor to the end of its line.
int vclearTextLine(view_id stream);
int vhomeText(view_id stream);
// For information viewports; both count from 1.
int vmoveTextCursor(view_id stream, int column, int row);
// Tells the terminal that stands for the entry viewport when there is no display.
void vddTextHighlight(bool on);

namespace device {

struct text_page_t {
  std::vector<std::string> lines;  // as many as the window has rows
  int column = 1, row = 1;
};

}  // namespace device

// For the driver's own use.
void vddCreateTextWindow(viewport_t& viewport);
void vddTextDestroy(viewport_t& viewport);
void vddTextWrite(viewport_t& viewport, std::string_view text);
void vddTextRedraw(viewport_t& viewport);

}  // namespace kavit
