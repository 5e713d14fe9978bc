// The one place that names what stands on the core.
#include "uif/core/layers.h"

#include "runtime/program/log.h"
#include "uif/dialogues/start_up.h"
#include "uif/icons.h"
#include "uif/menus/menu_layer.h"
#include "uif/palettes/palette_pane.h"
#include "uif/text/registry.h"

namespace kavit::uif {
namespace {

constexpr const char* ICON_FILE = "uif/uificn.rsc";

// The pictures of the alerts, and a question mark for prompts. Each instance has the id of its resource.
void loadBuiltInIcons() {
  if (UIFsetIconResourceFile(ICON_FILE) != UIF_OK) {
    logPrintf("WARNING : Could not open resource file \"$vmr_programs/resources/%s\"\n", ICON_FILE);
    return;
  }
  for (const UIFresourceId_t id : {-32766, -32765, -32764, -32763})
    if (UIFcreateIconInst(id, id) != UIF_OK)
      logPrintf("WARNING : Could not load resource %d from file \"%s\"\n", id, ICON_FILE);
}

}  // namespace

int startLayers() {
  startMenus();
  startPalettes();
  startTextWindows();
  loadBuiltInIcons();
  return startDialogues();
}

}  // namespace kavit::uif
