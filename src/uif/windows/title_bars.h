// Titles of windows, panes and dialogues, and the bars that show them.
#pragma once

#include <string_view>

#include "uif/windows/window.h"

namespace kavit {

// Shows a title on a registered viewport: in the window system's frame, or in a bar of ours. `closable` makes
// the bar's right button pickable.
uif::title_bar_t UIFcreateTitleBar(view_id owner, std::string_view title, bool closable);
void UIFsetTitleBarText(view_id owner, uif::title_bar_t bar, std::string_view title, bool closable,
                        bool highlighted);
// Does nothing for a bar that is none; leaves it none.
void UIFcloseTitleBar(uif::title_bar_t& bar);

namespace uif {

void highlightTitleBar(title_bar_t bar, bool highlighted);

// One of the UIF_CURRENT_... modes.
int uifCurrentWindowMode();
void setCurrentWindowMode(int mode);
void uifSetCurrentFlag(UIFwindow_t& window, bool current);

void startTitleBars();

}  // namespace uif
}  // namespace kavit
