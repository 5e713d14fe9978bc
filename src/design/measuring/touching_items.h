// What touches, overlaps or crowds an item.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

std::vector<item_t*> findTouchingItems(design_t& design, item_t& item);
bool itemUntouched(design_t& design, item_t& item);

}  // namespace kavit
