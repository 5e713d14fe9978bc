// The one place that names what stands on the core.
#include "uif/core/layers.h"

#include "uif/dialogues/start_up.h"
#include "uif/menus/menu_layer.h"
#include "uif/palettes/palette_pane.h"
#include "uif/text/registry.h"

namespace kavit::uif {

void startLayers() {
  startMenus();
  startPalettes();
  startTextWindows();
  startDialogues();
}

}  // namespace kavit::uif
