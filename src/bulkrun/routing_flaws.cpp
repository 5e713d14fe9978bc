/*
 * Loads a design file afresh and counts what its routing leaves wrong, apart from any design
 * already in memory.
 */
#include "bulkrun/routing_flaws.h"

#include "batch/apply_control.h"
#include "checks/violation_markers.h"
#include "design/design.h"
#include "design/interaction/selection.h"
#include "design/records/load_design.h"
#include "design/records/statistics.h"
#include "router/passes/connection_counts.h"

namespace kavit::bulkrun {

routing_flaws_t routingFlaws(const std::string& path) {
  design_t design;
  setUpRouter(design, path);
  violation_markers_t markers(design);
  // Selects all nets, so that the count of open connections covers the whole design.
  selectNets(design, "*");
  return {markers.checkTree().total(), openConnectionCount(design)};
}

int openConnections(const std::string& path, const std::string& controlFile) {
  design_t design;
  setUpRouter(design, path);
  // Narrows the selection to the nets of the control file, which the count then goes by.
  applyControlNets(design, readRouteControlFile(controlFile, 0));
  return countMissingConnections(selectedNets(design));
}

}  // namespace kavit::bulkrun
