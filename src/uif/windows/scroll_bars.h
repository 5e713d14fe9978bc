// The scroll bars of a window: making them, and keeping their ranges and thumbs in step with its view.
#pragma once

#include "uif/windows/window.h"
#include "widgets/bars/scroll_bar.h"

namespace kavit {

// Makes the bars that are wanted, and closes the others.
void UIFcreateScrollBars(UIFwindow_t& window);
// The ranges that follow the world area.
void UIFsetScrollRanges(UIFwindow_t& window);
// For a new range or a new size.
void UIFrebuildScrollBars(UIFwindow_t& window);
// For a new view.
void UIFupdateThumbs(UIFwindow_t& window);

namespace uif {

void closeScrollBar(UIFwindow_t& window, bool vertical);
void closeScrollBars(UIFwindow_t& window);
// Draws the slider elsewhere, without changing the thumb that the window has.
void showSlider(const scroll_bar_t& bar, wgt_slider_t slider);

// For what has lines instead of a world area. The slider stands where `along`, 0 to 1 from the low end, of
// its way is done; and that is how long the way is, in scroll values.
void placeThumbAlong(UIFwindow_t& window, bool vertical, coord_t size, double along);
int64_t thumbTravel(const UIFwindow_t& window, bool vertical);

}  // namespace uif
}  // namespace kavit
