// What the expansion of search nodes keeps from one node to the next, so that it need not allocate anew.
#pragma once

#include "geometry/types.h"
#include "router/search/regions/free_rect_set.h"
#include "router/search/regions/region_perimeter.h"
#include "router/search/vias/via_sites.h"

namespace kavit {

struct expansion_scratch_t {
  box_t bounds = WHOLE_RANGE;  // of all routes; set when a search is seeded
  perimeter_t perimeter;
  free_rects_t rects, offered, seeds;
  std::array<strip_t, 6> strips;
  via_scratch_t vias;
};

}  // namespace kavit
