// The viewports of a window or pane: defining, opening and closing them, with their bars.
#pragma once

#include <cstdint>
#include <optional>

#include "uif/windows/window.h"

namespace kavit::uif {

// With its title bar, its top bar and, when it needs one, its frame. False when the device refuses.
bool openTopLevelViewport(UIFwindow_t& window, std::optional<uint32_t> existingWindow);
// With its title bar. The parent must have a viewport.
bool openPaneViewport(UIFwindow_t& pane);
// Bars dock only inside a pane, so the window's viewport becomes a frame with one pane that fills it.
bool giveFrame(UIFwindow_t& window);
// Clears a new viewport and gives it the settings that every window starts with.
void prepareViewport(UIFwindow_t& window);

// Closes its viewports and those of all panes in it. The records stay as they are otherwise.
void closeViewports(UIFwindow_t& window);

void setOwnedWindowCreation(bool owned);

}  // namespace kavit::uif
