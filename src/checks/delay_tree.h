// Delays along the routing and the open connections of a net.
#pragma once

#include <limits>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// The pad at which the delay of an item's net is measured: the first one on the way from the item away from
// the net's source pin. Makes the source pin the root of the net. Null without delay rules.
pad_item_t* delaySourcePad(design_t& design, item_t& item);

struct delay_range_t {
  double longest = 0;                                                     // of all pins of the net
  double minimum = 0, maximum = std::numeric_limits<double>::infinity();  // of the one pad
};
delay_range_t netDelayRange(design_t& design, net_t& net, const item_t* pad);

}  // namespace kavit
