/*
 * Keeps the application's colour maps and plane settings until a viewport is opened. The UIF
 * entries only change this shared state, and uifApplyColourMap and uifApplyPlanes carry it over to
 * a viewport that is handed to them. Viewports that are already open are not revisited.
 */
#include "uif/drawing/colour_maps.h"

#include <map>
#include <optional>
#include <string>
#include <utility>

#include "device/device.h"
#include "device/viewports/view_colours.h"
#include "uif/core/call_frame.h"
#include "uif/core/look_and_feel.h"
#include "uif/drawing.h"

namespace kavit {
namespace uif {
namespace {

struct planes_t {
  int background, foreground;
};

struct colours_t {
  std::map<int, int> tables;  // the device's, by the id of the colour map
  int inUse = UIF_NONE;
  // Empty until UIFsetPlanes is called, which leaves a viewport with the planes it has.
  std::optional<planes_t> planes;
} colours;

// False when there is no such map.
bool uifDeleteColourMap(int id) {
  // Takes the entry out of the map first, so its table is freed once and cannot be found
  // afterwards.
  const auto entry = colours.tables.extract(id);
  if (entry) vfreeColourMap(entry.mapped());
  return !entry.empty();
}

}  // namespace

void uifApplyColourMap(view_id viewport) {
  // The id in use may have no table, because it was deleted or not loaded yet; the viewport then
  // keeps its own colours. The same goes for the frameless style.
  const auto found = colours.tables.find(colours.inUse);
  if (found != colours.tables.end() && windowSystemStyle() != FRAMELESS_STYLE)
    vsetColourMap(viewport, found->second);
}

void uifApplyPlanes(view_id viewport) {
  // vsetPlanes hands back two masks, which are not used here.
  int backgroundMask = 0, foregroundMask = 0;
  if (colours.planes)
    vsetPlanes(viewport, colours.planes->background, colours.planes->foreground, backgroundMask,
               foregroundMask);
}

void resetColourMaps() {
  colours = {};
}

}  // namespace uif

using namespace uif;

int UIFgetAvailableColours(int& no) {
  return traced("UIFgetAvailableColours", {out("&no", no)}, [&] {
    no = vgetNumColours();
    return UIF_OK;
  });
}

int UIFloadColourMap(int colmapId, std::string_view filename) {
  return traced("UIFloadColourMap", {{"colmapId", colmapId}, {"filename", filename}}, [&] {
    int table = 0;
    // The new table is installed before the old one under this id is freed, so a file that fails
    // to load leaves the former map in place.
    if (vinstallColourMap(std::string(filename), table) != 0) return UIF_NOT_FOUND;
    uifDeleteColourMap(colmapId);
    colours.tables[colmapId] = table;
    return UIF_OK;
  });
}

int UIFuseColourMap(int colmapId) {
  return traced("UIFuseColourMap", {{"colmapId", colmapId}}, [&] {
    // The id is not checked: it is looked up when a viewport gets its colours, so the map may be
    // loaded after this call.
    colours.inUse = colmapId;
    return UIF_OK;
  });
}

int UIFdeleteColourMap(int colmapId) {
  return traced("UIFdeleteColourMap", {{"colmapId", colmapId}},
                [&] { return uifDeleteColourMap(colmapId) ? UIF_OK : UIF_NOT_FOUND; });
}

int UIFsetPlanes(int backgroundPlanes, int foregroundPlanes) {
  return traced("UIFsetPlanes",
                {{"backgroundPlanes", backgroundPlanes}, {"foregroundPlanes", foregroundPlanes}}, [&] {
                  colours.planes = {backgroundPlanes, foregroundPlanes};
                  return UIF_OK;
                });
}

}  // namespace kavit
