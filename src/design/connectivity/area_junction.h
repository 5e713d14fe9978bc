// Tracks and connections never end on a copper area or power plane itself, but on a junction that lies on it.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

// A new one, attached and on the board: at the point, or else on the nearest edge of the area.
item_t& junctionOnArea(design_t& design, item_t& area, point_t point);

}  // namespace kavit
