/*
 * Writes the state of the whole board as labelled lines, followed by a table of track lengths by
 * layer and a summary of the error markers. boardStatusReport counts connections and modified nets
 * itself and takes the routing figures from boardRouteStats; the design is only read.
 */
#include "reports/text/board_status.h"

#include <algorithm>

#include "checks/violation_markers.h"
#include "design/design.h"
#include "design/records/statistics.h"
#include "design/settings/units.h"
#include "runtime/text/formatted.h"

namespace kavit {

namespace {

std::string layerTable(const design_t& design) {
  std::string text = "\n        Apparent\n  Layer   Bias     Length\n";
  // Layers without track length get no row.
  for (const layer_length_t& row : layerLengthTable(design))
    if (row.total > 0)
      text += formatted("   %3d      %c    %s\n", row.layer, row.direction,
                        formatLength(design.rules.units, row.total).c_str());
  return text;
}

std::string errorSummary(const design_t& design) {
  check_summary_t summary;
  // The error class is the index of the counter; at() throws for a class that has none.
  for (const item_t* marker : design.errorMarkers) ++summary.markers.at(asError(*marker).errorClass);
  return "\nError Summary\n-------------\n\n" + writeErrorSummary(summary);
}

}  // namespace

std::string boardStatusReport(const design_t& design) {
  int remaining = 0, modified = 0;
  for (const auto& net : design.nets) {
    remaining += static_cast<int>(net->connections.size());
    modified += net->modified;
  }
  const int total = design.totalConnections;
  // The total is a stored figure while the remaining ones are counted here, so the difference is
  // kept from going negative: 40 in total with 43 remaining gives 0, not -3.
  const int completed = std::max(total - remaining, 0);
  const route_stats_t routing = boardRouteStats(design);

  std::string text;
  const auto line = [&](const char* label, const std::string& value) {
    text += formatted("%-32s: %s\n", label, value.c_str());
  };
  const auto count = [&](const char* label, int value) { line(label, std::to_string(value)); };
  const auto length = [&](const char* label, double value) {
    line(label, formatLength(design.rules.units, value));
  };
  count("Total number of nets", static_cast<int>(design.nets.size()));
  count("Total number of connections", total);
  count("Number of connections remaining", remaining);
  // A board without connections counts as complete, which also avoids a division by zero. 37 of 40
  // gives 92.5%.
  line("Routing completion", formatted("%.1f%%", total > 0 ? 100.0 * completed / total : 100.0));
  count("Total number of vias", routing.vias);
  count("Total number of blind vias", routing.blind);
  count("Total number of buried vias", routing.buried);
  count("Total number of track segments", routing.segments);
  length("Total track length", routing.total);
  length("Total angled track length", routing.angled);
  length("Total wrong way track length", routing.wrongWay);
  count("Total number of modified nets", modified);
  // The layer table would have no rows on a board without tracks, so it is left out there with its
  // heading.
  return text + '\n' + (routing.total > 0 ? layerTable(design) : "") + errorSummary(design);
}

}  // namespace kavit
