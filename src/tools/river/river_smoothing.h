// Pulls river routes taut, and finds where they leave pads that may not be left on every side.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

bool hasRestrictedExits(const item_t& item);
// Just beyond the copper on the allowed side that is nearest to `towards`. The centre of what is not
// restricted.
point_t padExitPoint(item_t& item, point_t towards, int layer, coord_t width);

// Cuts a corner of the track at any angle, or else takes a jog out. Returns whether it changed anything.
bool smoothRiverTrack(design_t& design, item_t& track);

}  // namespace kavit
