// Where a copper area can be joined. The rectangles that cover an area reach beyond its slanted and round
// edges, and may hide its cut-outs: a track or via that ends just anywhere in them may end beside the copper.
#pragma once

#include <vector>

#include "geometry/shape.h"
#include "geometry/types.h"

namespace kavit {

// The pieces of the cover that are all copper. They come as near to slanted edges as a step allows.
std::vector<box_t> solidBoxes(const std::vector<box_t>& cover, const shape_list_t& outlines,
                              const shape_list_t& holes, coord_t step);

}  // namespace kavit
