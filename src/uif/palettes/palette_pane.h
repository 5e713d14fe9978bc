// A palette on the screen: its pane along a side of a window, and what presses on it do.
#pragma once

#include <vector>

#include "uif/palettes/palette.h"
#include "uif/windows/window.h"

namespace kavit::uif {

// Plugs icons and palettes into the core of the framework and into the widgets.
void startPalettes();

// False when the pane cannot be opened.
bool openPalettePane(UIFpaletteId_t paletteId, UIFwindow_t& window, int position);
// These two do nothing while the palette is hidden.
void closePalettePane(palette_t& palette);
void showIconStates(const palette_t& palette, const std::vector<const palette_icon_t*>& icons);

// Whether the icon ends within a window of this size.
bool iconFits(const palette_t& palette, UIFresourceId_t resId, int position, pixel_size_t window);

}  // namespace kavit::uif
