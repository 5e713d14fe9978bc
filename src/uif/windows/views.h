// Fitting a window's view to its viewport and its world area.
#pragma once

#include "uif/windows/window.h"

namespace kavit {

// Fits the view and shows it; afterwards the record holds exactly what is shown. Nothing is redrawn.
void UIFapplyView(UIFwindow_t& window);

namespace uif {

struct fitted_view_t {
  UIFrect_t view;
  coord_t unitsPerPixel;
};
// The smallest view with a whole number of units in each pixel that holds the given one.
fitted_view_t fitByShrinking(const UIFrect_t& view, pixel_size_t size);
// The view that has this scale and the given one's top left corner.
fitted_view_t fitByScale(const UIFrect_t& view, pixel_size_t size, double scale);
// Cut to the world area and moved into it. A world area without width sets no limits.
UIFrect_t uifKeepViewInWorld(UIFrect_t view, const UIFrect_t& world);

// If it is shown: applies the view and asks for a redraw.
void showNewView(UIFwindow_t& window);
// The scale at which the whole view is seen.
void fitScaleToView(UIFwindow_t& window);
void resetViews();

}  // namespace uif
}  // namespace kavit
