// What depends on the window system, fixed at start-up. The frame sizes are uifFrameWidths() of
// uif/windows.h.
#pragma once

#include <string>
#include <string_view>

namespace kavit::uif {

// The window-system style, 1 to 13, that the device reports. It is not the widgets' GUI style.
int windowSystemStyle();
inline constexpr int FRAMELESS_STYLE = 8;
// Whether top-level windows get a title bar of ours.
bool oldStyleTitleBars();
// The name under which the device knows one of the built-in fonts.
std::string deviceFontName(std::string_view name);

void startLookAndFeel();

}  // namespace kavit::uif
