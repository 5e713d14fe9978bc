// How far the end of a track must move back so that its round end stays within what it ends on.
#pragma once

#include "design/items/item.h"

namespace kavit {

coord_t endBackoff(const track_item_t& track, item_t* contact);

}  // namespace kavit
