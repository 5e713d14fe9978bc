/*
 * Selects an open window's viewport for graphics input, then turns on the device's pointer
 * readout.
 */
#include "uif/windows/readout.h"

#include "device/input/graphics_input.h"
#include "uif/core/selection.h"

namespace kavit::uif {

void usePlainReadout(const UIFwindow_t& window) {
  if (!window.viewport) return;
  UIFcacheGinSetView(window.viewport);
  ginSetReadout(true, 0, 0, 1.0, 0, false);
}

}  // namespace kavit::uif
