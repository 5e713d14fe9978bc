// The panes that widgets open for themselves inside a window: bars and menus.
#pragma once

#include <string>
#include <string_view>

#include "widgets/parts/part_list.h"

namespace kavit::widgets {

struct pane_desc_t {
  std::string_view role;  // with the parent's name and the number it makes the pane's name
  int number = 0;
  int minWidth = 0, minHeight = 0;
  real_point_t ll, ur;    // in per cent of the parent
  std::string options{};  // further words of the configuration, each with its colon
};
// With a dialogue display list, and selected; NO_VIEW when it cannot be opened.
view_id openPane(view_id parent, const pane_desc_t& pane);

// At least one pixel each way.
point_t sizeInPixels(view_id view);
// Makes a world unit a pixel, with the origin in the lower left corner. The result is the window.
box_t usePixelWindow(view_id view);

}  // namespace kavit::widgets
