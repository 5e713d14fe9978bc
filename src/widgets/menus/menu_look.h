// How the frame and the rows of a menu pane are drawn. A world unit is a pixel there.
#pragma once

#include "widgets/look/shapes.h"
#include "widgets/menus/menu_pane.h"

namespace kavit::widgets {

struct menu_look_t {
  wgt_menu_place_t::mode_t mode = wgt_menu_place_t::mode_t::atPoint;
  bool centredText = false;
  int descent = 0;  // of the font

  void drawFrame(const box_t& box) const;
  void drawEntry(const wgt_menu_entry_t& entry, const box_t& row, bool highlighted) const;
  void drawArrow(wgt_direction_t direction, const box_t& row, bool highlighted) const;
};

}  // namespace kavit::widgets
