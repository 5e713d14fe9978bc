// Creating, opening, showing, hiding and destroying windows. The entries are in uif/windows.h.
#pragma once

#include "uif/windows/window.h"

namespace kavit {

void UIFdestroyAllWindows();

namespace uif {

// A window has got a new viewport: it gets its bars, its drawing attributes and its view.
void furnishViewport(UIFwindow_t& window);

}  // namespace uif
}  // namespace kavit
