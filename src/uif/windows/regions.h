// A region is a set of world rectangles with the box round them. Applications know regions by their ids.
#pragma once

#include <vector>

#include "uif/types.h"

namespace kavit::uif {

struct region_t {
  UIFrect_t box;  // all 0 when it is empty
  std::vector<UIFrect_t> rects;

  void add(const UIFrect_t& rect);
  static region_t of(const UIFrect_t& rect) { return {rect, {rect}}; }
};

UIFregion_t uifNewRegion();
void uifFreeRegion(UIFregion_t id);
// Null for an id that is not in use. The address holds until the region is freed.
region_t* findRegion(UIFregion_t id);
void resetRegions();

}  // namespace kavit::uif
