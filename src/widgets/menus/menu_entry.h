// An entry of a menu or a top bar as the framework describes it, and the faces that both draw under it.
#pragma once

#include <string>

#include "widgets/look/gui_style.h"
#include "widgets/look/shapes.h"

namespace kavit {

struct wgt_menu_entry_t {
  std::string text{};
  bool enabled = true;  // it can be highlighted and chosen
  bool disabledLook = false;
  colidx_t colour = wgtDefaultColour;
};

// As the first character of a text.
constexpr char wgtCheckMark = 3;

namespace widgets {

// In the styles that have bevels.
inline wgt_bevel_t highlightBevel() {
  return wgtGetGuiStyle() == wgt_gui_style_t::motif ? wgt_bevel_t::raised : wgt_bevel_t::pressed;
}

}  // namespace widgets
}  // namespace kavit
