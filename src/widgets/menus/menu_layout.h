// The arithmetic of a menu pane, in pixels: how large it is, where its rows lie, and which entries they show.
#pragma once

#include <optional>

#include "widgets/menus/menu_pane.h"

namespace kavit::widgets {

constexpr int LEAST_MENU_ROWS = 3;  // an entry between two arrows
constexpr int MOST_MENU_ROWS = 64;

struct menu_request_t {
  wgt_gui_style_t style = wgt_gui_style_t::windows;
  wgt_menu_place_t::mode_t mode = wgt_menu_place_t::mode_t::atPoint;
  int entries = 0;
  int initial = -1;  // the entry that must be in sight
  int textWidth = 0, textHeight = 0;
  int minWidth = 0;
  int shownLimit = -1;
  int parentHeight = 0;
  int roomBelow = 0;  // under the place of an option menu
};

struct menu_layout_t {
  int entries = 0, rows = 0;
  int first = 0;  // the entry of row 0, whether or not an arrow hides it
  int width = 0, height = 0;
  int left = 0, top = 0;  // the borders
  int rowWidth = 0, rowHeight = 0, gap = 0;
  bool relocated = false;  // an option menu has no room below its button

  // In the pane, with y upwards.
  box_t rowBox(int row) const;
  // An entry, or wgt_menu_hit::backRow or forwardRow.
  int entryAt(int row) const;
  std::optional<int> rowOf(int entry) const;
};

// Nothing when too few rows fit.
std::optional<menu_layout_t> layOutMenu(const menu_request_t& request);

}  // namespace kavit::widgets
