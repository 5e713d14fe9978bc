// Viewports in pixels. The device counts y upwards and places by percentages; the framework counts y
// downwards.
#pragma once

#include <string>

#include "uif/windows/window.h"

namespace kavit {
namespace uif {

// Both corners belong to it; y points up.
struct pixel_box_t {
  point_t ll, ur;
  int width() const { return ur.x - ll.x + 1; }
  int height() const { return ur.y - ll.y + 1; }
  pixel_size_t size() const { return {width(), height()}; }
};

struct percent_box_t {
  double llx, lly, urx, ury;
};

// The corners as a viewport's definition has them: "ll=(x,y):ur=(x,y)".
std::string cornersText(percent_box_t box);

enum class extent_t { outer, inner, onScreen };
pixel_box_t viewportExtent(view_id viewport, extent_t kind);
pixel_size_t screenSize();

// Keeps a viewport's size between two sizes, give or take a pixel; true when it had to change it.
bool uifLimitViewportSize(view_id viewport, pixel_size_t minimum, pixel_size_t maximum);
// The outer rectangle with y down: in the parent, or without one on the screen.
UIFrect_t uifScreenRect(view_id viewport, view_id parent);
void uifToggleFullScreen(UIFwindowId_t windowId);
// A top-level window has a new size: true when that had to be brought back into its limits.
bool enforceSizeLimits(UIFwindow_t& window);
// The least height of a window that has a top bar.
int minimumHeightWithTopBar(const UIFwindow_t& window);

}  // namespace uif

uif::percent_box_t UIFpixelsToPercent(uif::pixel_box_t box, uif::pixel_size_t container);

}  // namespace kavit
