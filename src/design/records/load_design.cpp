/*
 * Turns a design file into a board ready for routing, in one fixed sequence: the file is read into
 * the description, tables and rules come from that, and then records, items, net groups and the
 * item tree. The stages work on the same design_t, later ones on what earlier ones left there, so
 * the order of calls matters. Closing uses the same clearDesign() that a load starts with.
 */
#include "design/records/load_design.h"

#include <algorithm>

#include "design/connectivity/build_connectivity.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/file/read_design.h"
#include "design/items/board.h"
#include "design/records/component_pads.h"
#include "design/records/create_areas.h"
#include "design/records/net_records.h"
#include "design/records/pad_shapes.h"
#include "design/records/record_flaws.h"
#include "design/records/split_areas.h"
#include "design/records/statistics.h"
#include "design/records/unreachable_layers.h"

namespace kavit {

namespace {

void createItems(design_t& design) {
  createAreaItems(design);
  buildComponentItems(design);
  tellOfRecordFlaws(design);
  tellOfSplitAreas(design);

  // From now on the board holds the routing. What is not on it stays in the description, to be saved.
  rif_design_t& description = design.description;
  // Records whose definition has no target outlive the erasures below; the others go once their
  // items exist, or the design would hold them twice.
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
  // Since this comes before the reading, a file that cannot be read leaves an empty design, not
  // the previous one.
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
