// Counts and lengths of routing, for pass records, status files and reports.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// Connections that the net needs in all, routed or not.
int netConnectionCount(const net_t& net);
// Those that are still to be routed between its pins and copper areas: loose tracks need none.
int missingConnectionCount(const net_t& net);
int openConnectionCount(const design_t& design);           // of all nets, with those to loose tracks
std::vector<const item_t*> terminalsOf(const net_t& net);  // these pins and areas

struct route_stats_t {
  int vias = 0, blind = 0, buried = 0, segments = 0;
  double total = 0, angled = 0, wrongWay = 0;
  route_stats_t& operator+=(const route_stats_t& other);
};
route_stats_t netRouteStats(const design_t& design, const net_t& net);
route_stats_t boardRouteStats(const design_t& design);
route_stats_t batchRouteStats(const design_t& design);  // selected nets only

struct layer_length_t {
  layer_t layer = 0;
  double total = 0, x = 0, y = 0, other = 0;
  char direction = 'U';
};
std::vector<layer_length_t> layerLengthTable(const design_t& design);

}  // namespace kavit
