// Manual and semi-automatic routing, and the via dialogue.
#include <algorithm>

#include "editor/callbacks/slices.h"
#include "editor/dialogues/rows.h"
#include "editor/view/design_view.h"
#include "editor/windows/message_line.h"
#include "uif/names.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

using uic::layer_list_t;

void setUpViaDialog(design_view_t& view, workspace_t& workspace, const layer_list_t& layers) {
  const net_t* net = workspace.manualRoute.net();
  UIFclearList(VIA_DLG_ID, DLG_VIA_LAYERS_LIST);
  const layer_table_t& records = workspace.design.layers;
  int row = ROOT_VIA;
  for (const layer_t layer : layers) {
    UIFaddItemToList(VIA_DLG_ID, DLG_VIA_LAYERS_COL, ++row, layerString(records, layer));
    UIFsetItemColour(VIA_DLG_ID, row,
                     view.colours().layerColour(colour_item_t::track, layer, net ? net->colour : 0));
  }
  // Return takes the marked one. Who goes to a plane ends there, and seldom wants that.
  const auto first = std::ranges::find_if(layers, [&](layer_t layer) { return !records[layer].isPlane(); });
  if (!layers.empty())
    rows_t{VIA_DLG_ID, ROOT_VIA}.select(first == layers.end() ? 0 : size_t(first - layers.begin()), true);
}

void getLayerFromDialog(const layer_list_t& layers, uic::dialogue_id_t dialogue,
                        uic::resource_id_t beforeFirst, layer_t& layer) {
  const std::optional<size_t> row = rows_t{dialogue, beforeFirst}.firstSelected(layers.size());
  layer = row ? layers[*row] : 0;
}

}  // namespace

uic::slice_t handRouteCallbacks() {
  return {
      {"startManRtp",
       [](message_line_t& line, manual_route_t& route, point_t point, bool keepSelection) {
         const bool hasStarted = route.startManRtp(point, keepSelection);
         if (!hasStarted) line.note(route.obstacle());
         return hasStarted;
       }},
      {"doManRtp",
       [](message_line_t& line, manual_route_t& route, point_t cursor) {
         route.doManRtp(cursor);
         line.note(route.obstacle());
       }},
      {"fixManualRoute",
       [](message_line_t& line, manual_route_t& route) {
         const bool isComplete = route.commitManualRoute();
         line.note(route.obstacle());
         return isComplete;
       }},
      {"endManRtp", [](manual_route_t& route) { route.end(); }},

      {"attemptLayerSwap", uic::method<&manual_route_t::attemptLayerSwap>},
      {"swapLayerList", [](manual_route_t& route, layer_list_t& layers) { layers = route.swapLayerList(); }},
      {"getSwapLayer",
       [](const layer_list_t& layers, layer_t& first) { first = layers.empty() ? 0 : layers.front(); }},
      {"emptyList", [](const layer_list_t& layers) { return layers.empty(); }},
      {"multipleList", [](const layer_list_t& layers) { return layers.size() > 1; }},
      {"grc125_destroy_list", [](layer_list_t& layers) { layers.clear(); }},
      {"setUpViaDialog", setUpViaDialog},
      {"getLayerFromDialog", getLayerFromDialog, {.loggedOut = true}},

      {"startRtp", uic::method<&semi_auto_route_t::startRtp>},
      {"doRtp",
       [](message_line_t& line, semi_auto_route_t& route, point_t cursor) {
         route.doRtp(cursor);
         line.note(route.obstacle());
       }},
      {"fixRtp", uic::method<&semi_auto_route_t::fixRtp>},
      {"endRtp", uic::method<&semi_auto_route_t::endRtp>},
      {"doingRtp", uic::method<&semi_auto_route_t::doingRtp>},
  };
}

}  // namespace kavit::editor
