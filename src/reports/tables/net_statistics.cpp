/*
 * Compares the routed length of nets with the length their ratsnest would have if nothing were
 * routed. netStatisticsList gathers the figures of a net in a net_figures_t, has rowOf turn them
 * into sort keys, list cells and report text, and adds them to running totals that pass through
 * the same rowOf to become the footer. The unrouted length is measured on a scratch copy of the
 * net, which is why a report takes the design as writable.
 */
#include "reports/tables/net_statistics.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "design/connectivity/build_connectivity.h"
#include "design/connectivity/groups.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/records/statistics.h"
#include "design/settings/units.h"
#include "reports/names.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"
#include "runtime/text/formatted.h"

namespace kavit {

namespace {

constexpr int STATISTICS_NOT_WRITTEN = 9250055;
constexpr size_t NET_RULE_WIDTH = 92;
constexpr size_t NET_COLUMN_WIDTH = 19;  // of the column in the dialogue

// The Manhattan length of the ratsnest if nothing were routed. It is made for copies of the terminals, which
// never come onto the board and of which nobody hears.
double unroutedLength(design_t& design, const net_t& net) {
  // Has to stand before the first duplicateItem and last past deleteNetItems, so that neither the
  // making nor the removal of the copies reaches a listener.
  const scoped_value_t unheard(design.listeners, {});
  net_t copy;
  copy.record = net.record;
  copy.ordered = net.ordered;
  copy.hasPlane = net.hasPlane;
  group_t* group = newGroup(copy);
  // Pads and copper areas are copied without the tracks and vias between them, so buildNetGroups
  // finds the terminals as if nothing joined them.
  for (const item_t* item : itemsOf(net))
    if (item->kind == item_kind_t::pad || isCopperArea(item->kind))
      copy.flatItems.emplace_back(duplicateItem(design, *item))->group = group;
  buildNetGroups(design, copy);

  double length = 0;
  for (const item_t* connection : copy.connections) {
    const auto [start, end] = itemEndPoints(*connection);
    // Widened to double before the subtraction, so that coordinates far apart cannot overflow. A
    // connection from (0, 0) to (300, 400) adds 700.
    length += std::abs(static_cast<double>(end.x) - start.x) + std::abs(static_cast<double>(end.y) - start.y);
  }
  deleteNetItems(design, copy);
  return length;
}

struct net_figures_t {
  int connections = 0, left = 0;
  double unrouted = 0;
  route_stats_t routing;

  void add(const net_figures_t& other) {
    connections += other.connections;
    left += other.left;
    unrouted += other.unrouted;
    routing += other.routing;
  }
  // Taken from the sums, so the footer shows the ratio of the total lengths and no sum of ratios.
  // An unrouted length below 1 gives the largest value instead of a division by zero. 1500 routed
  // over 1200 unrouted is 1.25; over 10 it would be 150 and is cut to 99.99, which still fits the
  // five characters of the column.
  double ratio() const {
    constexpr double LARGEST = 99.99;
    return unrouted >= 1 ? std::min(routing.total / unrouted, LARGEST) : LARGEST;
  }
};

table_row_t rowOf(const std::string& name, const net_figures_t& net, bool modified,
                  const display_units_t& units) {
  const route_stats_t& routing = net.routing;
  const auto length = [&](int width, double value) {
    return formatted("%*s", width, formatLength(units, value).c_str());
  };
  const auto count = [](int value) { return formatted("%5d", value); };
  const std::string mark = modified ? "*" : " ";

  // Keys and cells must keep the same order, since sortBy picks a key by the number of its column.
  table_row_t row;
  row.keys.push_back({name});
  for (const double figure : std::initializer_list<double>{
           1.0 * net.connections, 1.0 * net.left, net.unrouted, routing.total, routing.angled,
           routing.wrongWay, net.ratio(), 1.0 * routing.vias, 1.0 * routing.blind, 1.0 * routing.buried})
    row.keys.push_back({largestFirst(figure)});
  row.keys.push_back({trueFirst(modified)});
  row.lines.push_back({nameCell(name, NET_COLUMN_WIDTH), count(net.connections), count(net.left),
                       length(9, net.unrouted), length(9, routing.total), length(9, routing.angled),
                       length(9, routing.wrongWay), formatted("%5.2f", net.ratio()), count(routing.vias),
                       count(routing.blind), count(routing.buried), mark});
  row.text = formatted("%-10s\t  %5d %4d  ", name.c_str(), net.connections, net.left) +
             length(8, net.unrouted) + "  " + length(8, routing.total) + "  " + length(8, routing.angled) +
             "   " + length(8, routing.wrongWay) +
             formatted(" %5.2f %5d %5d %5d   ", net.ratio(), routing.vias, routing.blind, routing.buried) +
             mark + '\n';
  return row;
}

}  // namespace

sortable_table_t netStatisticsList(design_t& design, const std::vector<net_t*>& nets) {
  const busy_scope_t busy;
  sortable_table_t table{"Net Statistics", STATISTICS_NOT_WRITTEN};
  table.heading =
      "Net name  \t Connections  Unrouted    Routed    Angled  Wrong way Length      Vias         Mod\n"
      "          \t  Total Left   Length     Length    Length    Length  Ratio Total Blind Buried\n" +
      std::string(NET_RULE_WIDTH, '-') + '\n';
  net_figures_t totals;
  for (const net_t* net : nets | std::views::reverse) {
    if (net->isUnassigned()) continue;
    // Filled by position, so the order follows the fields of net_figures_t.
    const net_figures_t figures{netConnectionCount(*net), static_cast<int>(net->connections.size()),
                                unroutedLength(design, *net), netRouteStats(design, *net)};
    table.rows.push_back(rowOf(net->name(), figures, net->modified, design.rules.units));
    totals.add(figures);
  }
  // A single row would only be repeated by its totals; the footer then stays empty and adds
  // nothing to the list or the text.
  if (table.rows.size() < 2) return table;
  table.footer = rowOf("TOTALS", totals, false, design.rules.units);
  table.footer.lines.front().front() = nameCell("TOTALS      ", NET_COLUMN_WIDTH);
  // The last row ends its own line, so this leaves a blank line above the totals in the report
  // file.
  table.footer.text.insert(0, "\n");
  return table;
}

}  // namespace kavit
