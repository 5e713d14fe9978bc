// The colours of the desktop, by the role that they play in a window: quiet greys, dark text, one blue
// accent.
#pragma once

#include "screen/pixels.h"

namespace kavit::screen::system_colour {

constexpr rgb_t WINDOW{255, 255, 255};
constexpr rgb_t WINDOW_TEXT{24, 26, 30};
constexpr rgb_t WINDOW_FRAME{84, 88, 96};
constexpr rgb_t BUTTON_FACE{226, 227, 230};
constexpr rgb_t BUTTON_HIGHLIGHT{255, 255, 255};
constexpr rgb_t BUTTON_SHADOW{146, 150, 158};
constexpr rgb_t BUTTON_TEXT = WINDOW_TEXT;
constexpr rgb_t MENU{244, 245, 247};
constexpr rgb_t MENU_TEXT = WINDOW_TEXT;
constexpr rgb_t SCROLL_BAR{204, 206, 211};
constexpr rgb_t GREY_TEXT{140, 144, 152};
constexpr rgb_t HIGHLIGHT{38, 100, 190};
constexpr rgb_t HIGHLIGHT_TEXT{255, 255, 255};
constexpr rgb_t ACTIVE_CAPTION = HIGHLIGHT;
constexpr rgb_t CAPTION_TEXT = HIGHLIGHT_TEXT;
constexpr rgb_t INACTIVE_CAPTION{190, 193, 200};
constexpr rgb_t INACTIVE_CAPTION_TEXT{70, 74, 82};

}  // namespace kavit::screen::system_colour
