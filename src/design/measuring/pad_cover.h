// How much of a track lies on pads and vias of its own net. A pad may stand at the edge of the board or reach
// over it: what a track has in common with it takes no more room than the pad does.
#pragma once

#include <optional>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// A straight track without what lies on copper at its ends. Nothing when all of it does.
std::optional<edge_t> trackBeyondPads(const design_t& design, const track_item_t& track);

}  // namespace kavit
