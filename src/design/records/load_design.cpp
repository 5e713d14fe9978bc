#include "design/records/load_design.h"

#include <algorithm>
#include <set>
#include <string>

#include "design/connectivity/build_connectivity.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/file/read_design.h"
#include "design/items/board.h"
#include "design/records/component_pads.h"
#include "design/records/create_areas.h"
#include "design/records/net_records.h"
#include "design/records/pad_shapes.h"
#include "design/records/statistics.h"
#include "design/records/unreachable_layers.h"
#include "runtime/program/listed_message.h"
#include "runtime/program/program_options.h"

namespace kavit {

namespace {

// Their copper stays on the board, joined to whatever it touches, as when a net got another name. After a
// save it has none: Check still finds it, but a batch run has to be told.
void tellOfLostNets(const design_t& design) {
  std::set<std::string> names;
  const auto note = [&names](const reference_t<net_t>& net, bool counts) {
    if (net.target->isUnassigned() && (!net.name.empty() || (counts && programOptions().batch)))
      names.insert(net.name.empty() ? "(no name)" : net.name);
  };
  const auto joinsNets = [&design](const rif_route_seg_t& segment) {
    const layer_info_t& layer = design.layers[segment.layer];
    return layer.hasUse() && !layer.isBond();
  };
  for (const rif_via_rec_t& via : design.description.vias) note(via.net, true);
  for (const rif_route_rec_t& route : design.description.routes)
    note(route.net, std::ranges::any_of(route.segments, joinsNets));
  listed_message_t message(9250111,
                           "The design has routing of nets that it lacks. Only the editor can remove it:");
  for (const std::string& name : names) message.add(name);
  message.show();
}

// Nothing meets it any more, but it is saved, and would be copper again on a layer that came back.
void tellOfLostLayers(const design_t& design) {
  std::set<int> lost;
  for (const rif_route_rec_t& route : design.description.routes)
    for (const rif_route_seg_t& segment : route.segments)
      if (!design.layers[segment.layer].present) lost.insert(segment.layer);
  listed_message_t message(9250113, "The design has tracks on layers that it lacks. Unrouting removes them:");
  for (const int layer : lost) message.add(std::to_string(layer));
  message.show();
}

void createItems(design_t& design) {
  createAreaItems(design);
  buildComponentItems(design);

  // From now on the board holds the routing. What is not on it stays in the description, to be saved.
  rif_design_t& description = design.description;
  tellOfLostNets(design);
  tellOfLostLayers(design);
  const auto isOnBoard = [](const rif_via_rec_t& record) { return record.definition.target != nullptr; };
  createViaItems(design, description.vias);
  std::erase_if(description.vias, isOnBoard);
  createBondPadItems(design, description.bondPads);
  std::erase_if(description.bondPads, isOnBoard);
  createRouteItems(design, description.routes);
  description.routes = {};
}

}  // namespace

void setUpRouter(design_t& design, const std::string& path) {
  clearDesign(design);
  design.description = readRifFile(path);
  design.setPath(path);

  buildLayerTables(design);
  readRouterSettings(design);
  buildSpacingTables(design);
  design.rules.minimumTrackPitch = minimumTrackPitch(design);
  design.bondTerminal = makeWirebondTerminal();
  buildDesignRecords(design);
  buildClassPairTables(design);

  createItems(design);
  buildAllNetGroups(design);
  rebuildItemTree(design);
  if (design.rules.unconnectedPads != 0 || design.rules.unconnectedVias != 0)
    for (const auto& net : design.nets) syncNetLayerParts(design, *net);
  for (const auto& net : design.nets) design.totalConnections += netConnectionCount(*net);
  tellOfUnreachableLayers(design);
}

void routerTearDown(design_t& design) {
  if (design.isLoaded()) clearDesign(design);
}

}  // namespace kavit
