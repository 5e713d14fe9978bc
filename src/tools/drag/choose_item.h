// What the cursor takes hold of when a drag begins.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

struct chosen_item_t {
  item_t* item = nullptr;
  bool isNew = false;  // a junction that was made to be moved
};

// Near its end a track is moved by that end, unless that is in a pad. Where one hides in a pad, that is
// meant.
chosen_item_t chooseItem(design_t& design, point_t cursor, coord_t tolerance);

}  // namespace kavit
