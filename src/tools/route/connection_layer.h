// The layer on which a connection can be routed without a via: for joining and river routing.
#pragma once

#include "design/design.h"
#include "design/items/item_geometry.h"

namespace kavit {

// The current layer if it will do, else the highest one that does; 0 when there is none.
inline int commonRoutingLayer(const design_t& design, const item_t& connection) {
  const item_t &a = *connection.start.first(), &b = *connection.end.first();
  const layer_span_t common = a.layers.clippedTo(b.layers);
  int found = 0;
  for (int layer = common.low; layer <= common.high && found != design.layers.current(); ++layer)
    if (design.layers[layer].present && design.layers[layer].active &&
        itemRoutableOnLayer(design, a, layer) && itemRoutableOnLayer(design, b, layer))
      found = layer;
  return found;
}

}  // namespace kavit
