#pragma once

namespace kavit {

class known_tracks_t;
struct design_t;
struct item_t;
struct net_t;

// Where the track to which the item belongs crosses itself, the ring behind the crossing goes: it leads
// nowhere.
void cutRing(design_t& design, item_t& item);
// What was dragged onto another track of its net becomes one with it. What lay so before stays.
void mergeTracksOnEachOther(design_t& design, net_t& net, const known_tracks_t& before);

}  // namespace kavit
