// Copper areas and planes that cut-outs part, or that have several outlines: each area is one conductor here,
// so that its pieces count as joined. The user is told.
#pragma once

namespace kavit {

struct design_t;

void tellOfSplitAreas(const design_t& design);

}  // namespace kavit
