// The strip at the top of a window that holds its menus and its message. The menus fill it and track it.
#pragma once

#include <string>

#include "uif/windows/window.h"

namespace kavit {

// With the menu that the window's extension names.
void UIFcreateTopBar(UIFwindow_t& window);
void UIFcloseTopBar(UIFwindow_t& window);

namespace uif {

// The bar's last entry: the pad string and the message.
std::string messageEntry(const UIFwindow_t& window);
// For the `resized` of the top bar's class of viewport.
bool topBarResized(view_id topBar);
void resetMessagePad();

}  // namespace uif
}  // namespace kavit
