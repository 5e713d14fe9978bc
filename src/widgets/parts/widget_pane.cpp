/*
 * Opens panes as viewports inside a window, naming each after its parent and giving it the
 * parent's colours, and sets their windows in pixels. The pixel window is built on the measured
 * size, which is raised to at least one, so its upper right corner never lies below its lower
 * left.
 */
#include "widgets/parts/widget_pane.h"

#include <algorithm>

#include "device/viewports/view_control.h"

namespace kavit::widgets {

view_id openPane(view_id parent, const pane_desc_t& pane) {
  using std::to_string;
  std::string parentName;
  int colours = 0;
  if (vgetName(parent, parentName) != VIEW_OK) return NO_VIEW;
  vgetColours(parent, colours);

  const auto corner = [](real_point_t p) { return "(" + to_string(p.x) + "," + to_string(p.y) + ")"; };
  const std::string name = "dpx$" + parentName + std::string(pane.role) + to_string(pane.number);
  dtlDefineViewport(name + "=pane:minwidth=" + to_string(pane.minWidth) +
                    ":minheight=" + to_string(pane.minHeight) + ":parent=" + parentName +
                    ":ll=" + corner(pane.ll) + ":ur=" + corner(pane.ur) + ":colours=" + to_string(colours) +
                    ":border=-1:auxmap:" + pane.options + "highlight:track:");
  const view_id view = dtlAddDialog(name, pane.ll, pane.ur);
  // dspLimits is told no view, so it may run only when the new pane exists and is the selected
  // one.
  if (view != NO_VIEW) dspLimits(WHOLE_RANGE.ll, WHOLE_RANGE.ur);
  return view;
}

point_t sizeInPixels(view_id view) {
  int width = 0, height = 0;
  vgetWindowSize(view, width, height);
  return {std::max(width, 1), std::max(height, 1)};
}

box_t usePixelWindow(view_id view) {
  const point_t size = sizeInPixels(view);
  // Boxes include their edges, so 200 pixels span 0 to 199.
  const box_t window{{0, 0}, {size.x - 1, size.y - 1}};
  dtlSetDialogWindow(view, window);
  return window;
}

}  // namespace kavit::widgets
