// Makes a track longer: the way runs in loops beside where it was. For signals that would arrive too early.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// A straight track of a net as it lies on the board.
struct straight_track_t {
  edge_t edge;
  coord_t width = 0;
  layer_t layer = 0;
};

// From the track's start to its end, longer by `extra` or by as much as there is room for; at most a grid
// line more. Empty where no loop fits on the board.
std::vector<point_t> wayWithLoops(design_t& design, net_t& net, const straight_track_t& track,
                                  const box_t& board, double extra);

}  // namespace kavit
