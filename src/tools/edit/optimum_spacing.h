// Optimum spacing: spreads routing until tracks keep more than the minimum distance where there is room.
#pragma once

#include <vector>

#include "design/items/item.h"
#include "tools/left_over.h"

namespace kavit {

class held_items_t;
class push_engine_t;
struct design_t;

// For tools that spread tracks: what holds together by touch alone, and what lies outside the routing area or
// on inactive layers.
void holdWhatStays(design_t& design, held_items_t& held);

// Whether the design asks for more than the minimum anywhere.
bool designHasOptimumSpacings(const design_t& design);
// One pass over all horizontal and vertical tracks of the nets. Returns how much of their track length keeps
// its optimum spacings then, in percent.
double optimumSpacePass(push_engine_t& push, const std::vector<net_t*>& nets);
// The same for what is selected, as far as the design or the user's options ask for more than the minimum.
left_over_t optimumSpaceSelection(push_engine_t& push);

}  // namespace kavit
