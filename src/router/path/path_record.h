// A route before it becomes copper: points, then track and via records. Lists run from the target end to the
// source end: each record starts where the one behind it ends.
#pragma once

#include <vector>

#include "design/items/layer_span.h"
#include "geometry/types.h"
#include "router/search/search_news.h"

namespace kavit {

struct path_record_t {
  enum kind_t { track, via } kind = track;
  edge_t edge;          // track
  layer_t layer = 0;    // track
  point_t position;     // via
  layer_span_t layers;  // via

  static path_record_t trackOf(const edge_t& edge, layer_t layer) { return {track, edge, layer, {}, {}}; }
  static path_record_t viaOf(point_t at, layer_span_t span) { return {via, {}, 0, at, span}; }
};

using path_t = std::vector<path_record_t>;

}  // namespace kavit
