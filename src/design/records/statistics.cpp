/*
 * Derives counts and lengths from the items of each net. Connection counts rest on the terminals
 * and the groups they belong to, whereas route statistics go through vias and tracks and are
 * summed net by net for the board or the selected nets. The layer table sorts the same track
 * lengths by layer and direction.
 */
#include "design/records/statistics.h"

#include <algorithm>
#include <unordered_set>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/items/item_geometry.h"

namespace kavit {

namespace {

bool isTerminal(item_t* item) {
  // Copper around a single pad is that pad.
  return item->kind == item_kind_t::pad || item->kind == item_kind_t::power_plane ||
         (item->kind == item_kind_t::copper && !copperAreaPad(*item));
}

}  // namespace

std::vector<const item_t*> terminalsOf(const net_t& net) {
  std::vector<const item_t*> terminals;
  for (item_t* item : itemsOf(net))
    if (isTerminal(item)) terminals.push_back(item);
  return terminals;
}

// A net of n terminals needs n - 1 connections. The size becomes an int before the subtraction, as
// an unsigned 0 would wrap around; max then turns -1 into 0.
int netConnectionCount(const net_t& net) {
  return std::max(static_cast<int>(terminalsOf(net).size()) - 1, 0);
}

// Terminals of one group count as joined: five terminals in three groups lack two connections.
int missingConnectionCount(const net_t& net) {
  std::unordered_set<const group_t*> apart;
  for (const item_t* item : terminalsOf(net)) apart.insert(item->group);
  return std::max(static_cast<int>(apart.size()) - 1, 0);
}

int openConnectionCount(const design_t& design) {
  size_t open = 0;
  for (const auto& net : design.nets) open += net->connections.size();
  return static_cast<int>(open);
}

route_stats_t& route_stats_t::operator+=(const route_stats_t& other) {
  vias += other.vias;
  blind += other.blind;
  buried += other.buried;
  segments += other.segments;
  total += other.total;
  angled += other.angled;
  wrongWay += other.wrongWay;
  return *this;
}

namespace {

// A wire has no way to keep to.
bool runsWrongWay(const item_t& track, char letter) {
  if (track.kind == item_kind_t::x_track) return letter == 'Y';
  if (track.kind == item_kind_t::y_track) return letter == 'X';
  // Tracks in other directions are right only on a layer with the letter B.
  return letter != 'B';
}

// The layers that vias can reach: wires run above or below them.
layer_span_t layersOfVias(const layer_table_t& layers) {
  // Absent and bond layers are cut off at both ends only. The test of low against high comes
  // first, so at least one layer remains.
  layer_span_t span = layers.range();
  while (span.low < span.high && (!layers[span.low].present || layers[span.low].isBond())) ++span.low;
  while (span.low < span.high && (!layers[span.high].present || layers[span.high].isBond())) --span.high;
  return span;
}

route_stats_t sumOfNets(const design_t& design, bool selectedOnly) {
  route_stats_t stats;
  for (const auto& net : design.nets)
    if (!selectedOnly || net->selected) stats += netRouteStats(design, *net);
  return stats;
}

}  // namespace

route_stats_t netRouteStats(const design_t& design, const net_t& net) {
  const layer_table_t& layers = design.layers;
  const layer_span_t whole = layersOfVias(layers);
  route_stats_t stats;
  for (const item_t* item : itemsOf(net)) {
    if (item->kind == item_kind_t::via) {
      ++stats.vias;
      // With vias reaching layers 1 to 4, one from 1 to 4 is neither, one from 1 to 2 is blind and
      // one from 2 to 3 is buried.
      const bool beginsOutside = item->layers.low <= whole.low, endsOutside = item->layers.high >= whole.high;
      if (beginsOutside && endsOutside) continue;
      ++(beginsOutside || endsOutside ? stats.blind : stats.buried);
    } else if (isTrack(item->kind)) {
      const double length = itemLength(*item);
      ++stats.segments;
      stats.total += length;
      // An angled track can add to both angled and wrongWay, so these are not separate shares of
      // the total.
      if (item->kind == item_kind_t::angled_track) stats.angled += length;
      if (runsWrongWay(*item, layers[item->layers.low].letter)) stats.wrongWay += length;
    }
  }
  return stats;
}

route_stats_t boardRouteStats(const design_t& design) {
  return sumOfNets(design, false);
}
route_stats_t batchRouteStats(const design_t& design) {
  return sumOfNets(design, true);
}

std::vector<layer_length_t> layerLengthTable(const design_t& design) {
  // Indexed by layer number, with all lengths starting at 0 by the defaults of the type.
  std::array<layer_length_t, 256> lengths;
  for (const auto& net : design.nets)
    for (const item_t* item : itemsOf(*net)) {
      if (!isTrack(item->kind)) continue;
      const double length = itemLength(*item);
      // The lower end of the span serves as the track's layer.
      layer_length_t& layer = lengths[item->layers.low];
      layer.total += length;
      (item->kind == item_kind_t::x_track   ? layer.x
       : item->kind == item_kind_t::y_track ? layer.y
                                            : layer.other) += length;
    }

  std::vector<layer_length_t> table;
  for (int i = design.layers.first; i <= design.layers.last; ++i) {
    if (!design.layers[i].present) continue;
    layer_length_t& layer = lengths[static_cast<size_t>(i)];
    layer.layer = static_cast<layer_t>(i);
    // A direction must exceed both others strictly: x 10, y 3 and other 4 give X, while x 10 and y
    // 10 leave U.
    if (layer.x > std::max(layer.y, layer.other)) layer.direction = 'X';
    if (layer.y > std::max(layer.x, layer.other)) layer.direction = 'Y';
    table.push_back(layer);
  }
  return table;
}

}  // namespace kavit
