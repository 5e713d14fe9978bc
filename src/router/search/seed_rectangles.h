// Where a route can leave a track or an area: stretches of free space beside it, layer by layer.
#pragma once

#include "router/search/regions/free_rect_set.h"

namespace kavit {

struct search_t;

// The stretches beside one record, each as a line on the side of what is joined (see itemTargetBox); where
// all around is free, one box. The result holds until the next call.
const free_rects_t& seedRectangles(search_t& search, item_part_t& part);

}  // namespace kavit
