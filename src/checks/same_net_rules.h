// Copper of one net may touch. These find the places where it comes too close all the same: tracks that turn
// back on themselves, tracks that pass over a pad without joining it, vias beside pads.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

bool sameNetPairNeedsCheck(design_t& design, item_t& a, item_t& b);

}  // namespace kavit
