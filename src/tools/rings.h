#pragma once

namespace kavit {

struct design_t;
struct item_t;

// Where the track to which the item belongs crosses itself, the ring behind the crossing goes: it leads
// nowhere.
void cutRing(design_t& design, item_t& item);

}  // namespace kavit
