#pragma once

namespace kavit {

struct design_t;
struct item_t;
struct net_t;

// Where the track to which the item belongs crosses itself, the ring behind the crossing goes: it leads
// nowhere.
void cutRing(design_t& design, item_t& item);
// What was dragged onto another track of its net becomes one with it.
void mergeTracksOnEachOther(design_t& design, net_t& net);

}  // namespace kavit
