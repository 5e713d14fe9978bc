/*
 * Narrows a loaded design to the area, layers and nets of a control file. The three functions do
 * not call each other, and each changes the design in place. An unknown area or layer is reported
 * as a failure message and the work goes on; the area's function also returns false, so that its
 * caller can react.
 */
#include "batch/apply_control.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "design/design.h"
#include "design/interaction/selection.h"
#include "design/items/routing_area.h"
#include "runtime/failures/failure.h"

namespace kavit {

bool applyControlArea(design_t& design, const route_control_t& control) {
  if (control.area == "*") setRoutingArea(design, nullptr);  // also where a job before had one
  // An empty name leaves the area as it was loaded.
  if (control.area.empty() || control.area == "*" || selectRoutingAreaByName(design, control.area))
    return true;
  failureMessage("No_such_routing_area");
  return false;
}

void applyControlLayers(design_t& design, const route_control_t& control) {
  if (!control.layers) return;
  for (int i = design.layers.first; i <= design.layers.last; ++i) {
    layer_info_t& layer = design.layers[i];
    // 0 names every layer. With 1 and 3 named, those two are switched on if present, and all
    // others off.
    layer.active = layer.displayed = layer.present && std::ranges::any_of(*control.layers, [&](int named) {
                                       return named == 0 || named == i;
                                     });
  }
  computeLayerCodes(design);
  // The other jobs work on what is there, on planes, too.
  const bool laysTracks = std::string_view("EFMS").find(control.job.letter) != std::string_view::npos;
  for (const int named : *control.layers) {
    if (named == 0) continue;
    if (!design.layers.range().contains(named) || !design.layers[named].present)
      failureMessage("No_such_layer_" + std::to_string(named));
    else if (laysTracks && !design.layers[named].isRouted())
      failureMessage("No_tracks_on_layer_" + std::to_string(named));
  }
}

void applyControlNets(design_t& design, const route_control_t& control) {
  clearSelection(design);
  // Selections add up, so the old one is cleared first.
  for (const std::string& pattern : control.nets) selectNets(design, pattern);
}

}  // namespace kavit
