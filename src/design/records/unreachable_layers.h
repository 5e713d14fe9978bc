// Nets that no route can complete, since no via leads from one of their pins to the layers of another.
#pragma once

namespace kavit {

struct design_t;

void tellOfUnreachableLayers(const design_t& design);

}  // namespace kavit
