// Unrouting by hand. A wide track that goes on in a narrow one has less of a round end than one that ends in
// the open, so taking the narrow one away can bring the wide one too close to a neighbour.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// As unrouteItems; a track that would come too close by that keeps a narrow tip. One that is fixed keeps all
// of the narrow track.
void unrouteKeepingClear(design_t& design, const std::vector<item_t*>& items);

}  // namespace kavit
