// Vias at the end of a manual route: to which layers it can go on, and getting there.
#pragma once

#include <vector>

#include "tools/route/route_tail.h"

namespace kavit {

struct router_t;

class layer_change_t {
 public:
  // The tail must have a start object. `angle` is that of the last leg; spirals of vias turn from there.
  layer_change_t(router_t& router, route_tail_t& tail, int angle);

  std::vector<layer_t> reachableLayers() const;  // in ascending order

  // From the current layer, at the start of an empty tail, which then starts at the via. Returns the layer
  // that was reached: a spiral may fall short, and without room for a via it is the current one.
  layer_t changeTo(layer_t layer);

 private:
  layer_t spiralReach(layer_t from, layer_t to) const;
  item_t* viaAtStart();
  bool reuseVia(item_t& via, layer_span_t needed, layer_t layer);
  item_t* placeVia(layer_span_t needed, layer_t layer);
  bool insertVia(layer_t layer);
  layer_t insertSpiral(layer_t layer);

  router_t& router_;
  design_t& design_;
  route_tail_t& tail_;
  const int angle_;
  const layer_t current_;
};

}  // namespace kavit
