// A window's current point, and the display package's pen, which is moved only when it is not there already.
#pragma once

#include <utility>

#include "uif/windows/window.h"

namespace kavit::uif {

inline void uifSharePoint(UIFwindow_t& window, UIFpoint_t point) {
  window.drawing.currentPoint = point;
  for (UIFwindow_t* duplicate : duplicatesOf(window)) duplicate->drawing.currentPoint = point;
}

// The window is selected.
inline void movePen(UIFwindow_t& window, UIFpoint_t point) {
  if (std::exchange(window.drawing.penLost, false) || point != window.drawing.currentPoint) dspMove(point);
  uifSharePoint(window, point);
}

}  // namespace kavit::uif
