// A net that follows another one changes layers beside it, where two vias are often too close although the
// tracks are not. This moves such pairs apart.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// The ways between two items of a net each, the new one beside the followed one. Vias of both may move, with
// short tracks that lead there; no pair moves twice.
void separateFollowedVias(design_t& design, item_t& followedStart, item_t& followedEnd, item_t& newStart,
                          item_t& newEnd);

// Tracks, vias and junctions between two items of a net, from the start on. The net hangs from the start
// afterwards.
std::vector<item_t*> routeBetween(design_t& design, item_t& start, item_t& end);

}  // namespace kavit
