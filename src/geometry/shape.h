// Outlines as the design files hold them: areas, cut-outs and pads are lists of closed edge lists.
#pragma once

#include <vector>

#include "geometry/types.h"

namespace kavit {

// Most outlines consist of one shape. The order is the one in which they were read, last one first.
using shape_list_t = std::vector<outline_t>;

}  // namespace kavit
