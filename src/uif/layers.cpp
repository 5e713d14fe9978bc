// The one place that names what stands on the core.
#include "uif/core/layers.h"

#include "uif/menus/menu_layer.h"
#include "uif/palettes/palette_pane.h"

namespace kavit::uif {

void startLayers() {
  startMenus();
  startPalettes();
}

}  // namespace kavit::uif
