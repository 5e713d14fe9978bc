// An entry of a menu or a top bar as the framework describes it.
#pragma once

#include <string>

#include "widgets/look/gui_style.h"

namespace kavit {

struct wgt_menu_entry_t {
  std::string text{};
  bool enabled = true;  // it can be highlighted and chosen
  bool disabledLook = false;
  colidx_t colour = wgtDefaultColour;
  bool isMessage = false;  // at the end of a top bar: it keeps its room, and is cut where the bar ends
};

// As the first character of a text.
constexpr char wgtCheckMark = 3;

}  // namespace kavit
