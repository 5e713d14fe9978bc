// Takes a net back to its bare terminals, so that its routing can be built anew from records: when a
// checkpoint, an undo step or a delta is applied.
#pragma once

#include <functional>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// Pads, the bond pads of components and areas stay, attached to nothing. The net then waits for
// buildNetGroups, as one that is being loaded.
void stripNetRouting(design_t& design, net_t& net);
// The same with other items that go.
void takeNetApart(design_t& design, net_t& net, const std::function<bool(const item_t&)>& isGone);

}  // namespace kavit
