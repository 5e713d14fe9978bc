// Cuts tracks where something stands beside them. Whatever happens to a track happens to all of it: a push
// moves it as a whole, and it goes as a whole when it is in conflict. So only the stretch that matters is
// concerned. For the router where one net follows another; tidying joins what is left of the pieces.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// From a track's centre line to the copper of something else.
coord_t roomBeside(const design_t& design, const item_t& track, const item_t& other);

// Vias of another net that would have to give way, or nearly.
void cutTracksBesideVias(design_t& design, const std::vector<item_t*>& tracks,
                         const std::vector<item_t*>& vias);
// Whatever is too close to them.
void cutTracksBesideConflicts(design_t& design, const std::vector<item_t*>& tracks);

}  // namespace kavit
