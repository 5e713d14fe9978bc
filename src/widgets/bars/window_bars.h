// The panes along a window's edges: its title bar and its scroll bars. `number` makes a pane's name unique
// and is the item id of its parts. Creating and rebuilding select the pane and draw it; a pane that cannot be
// opened is 0.
#pragma once

#include <cstdint>
#include <string>

#include "widgets/bars/scroll_bar.h"

namespace kavit {

struct wgt_title_bar_t {
  std::string title{};
  bool leftButton = false, rightButton = false;
  colidx_t colour = wgtDefaultColour;
};
view_id wgtCreateTitleBar(view_id parent, int number, const wgt_title_bar_t& bar);
// After a resize or for another title. The result is false when the view has no dialogue.
bool wgtRebuildTitleBar(view_id view, int number, const wgt_title_bar_t& bar);
void wgtSetTitleBarState(view_id view, int number, bool selected);
void wgtSetTitleLeftButton(view_id view, int number, bool pressed);
void wgtSetTitleRightButton(view_id view, int number, bool pressed);
void wgtSetTitleLeftButtonPickable(view_id view, int number, bool on);
void wgtSetTitleRightButtonPickable(view_id view, int number, bool on);

struct wgt_scroll_pane_t {
  bool vertical = true;  // along the right edge, else along the bottom
  int64_t rangeStart = 0, rangeEnd = 0;
  wgt_slider_t slider{};
  colidx_t colour = wgtDefaultColour;
  bool endArea = false;
};
view_id wgtCreateScrollPane(view_id parent, int number, const wgt_scroll_pane_t& pane);
// After a resize or for another range. The result is false when the view has no dialogue.
bool wgtRebuildScrollPane(view_id view, int number, const wgt_scroll_pane_t& pane);

// Closes a title bar or a scroll bar; the window's other panes take its room.
void wgtCloseWindowBar(view_id view);

}  // namespace kavit
