// Layer changes over more layers than one via may join: several vias beside each other on a spiral, joined by
// short tracks. Routing by hand and fan-outs use them.
#pragma once

#include <functional>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

struct spiral_start_t {
  group_t* group = nullptr;  // that the chain belongs to
  point_t at;
  layer_t from = 0, to = 0;
  double angle = 0;  // in degrees, added to the user's start angle
  fix_state_t fixState = fix_state_t::unfixed;
};
// Whether a new via or track keeps its distance. Without one errors are allowed.
using clear_test_t = std::function<bool(item_t&)>;

// Vias and tracks in turns, not on the board. Empty when a piece is not clear or no via leads further.
std::vector<item_t*> buildSpiralVias(design_t& design, const spiral_start_t& start,
                                     const clear_test_t& isClear);
// Joins a chain to an item on the board, and moves the connection, if there is one, to its last via. Returns
// that via; null when there is no chain.
item_t* insertSpiralViaChain(design_t& design, item_t& current, const spiral_start_t& start,
                             item_t* connection, const clear_test_t& isClear);
// How far a chain would get; leaves nothing behind.
layer_t stepSpiralVias(design_t& design, const spiral_start_t& start, const clear_test_t& isClear);

}  // namespace kavit
