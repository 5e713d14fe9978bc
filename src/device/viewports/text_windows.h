// Text viewports: each a window of its own that behaves like a small terminal. vfprintf writes into them.
// The programs here call next to nothing of this.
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

// For debugging: a text at a fixed place of any viewport's window. The first wipes it out again at once, the
// second stops the program for two seconds.
void winDebugText(view_id stream, std::string_view text);
void winDebugTextPause(view_id stream, std::string_view text);

namespace device {

struct text_page_t {
  std::vector<std::string> lines;  // as many as the window has rows
  int column = 1, row = 1;
};

}  // namespace device

// For the driver's own use.
void vddStartTextPage(viewport_t& viewport);
void vddTextWrite(viewport_t& viewport, std::string_view text);
// Without a display the entry viewport is the standard output, and whoever reads that gets letters for what
// would happen to its window.
enum class terminal_code_t : char {
  create = 'O',
  hide = 'v',
  show = 'V',
  destroy = 'E',
  tell_place = 's',
  highlight_on = 'd',
  highlight_off = 'u',
};
void vddTellTerminal(terminal_code_t code);

}  // namespace kavit
