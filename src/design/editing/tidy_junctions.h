// Brings a net back to its plain form after a change: no needless junctions, one track where two continue
// each other, nothing that doubles back.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

enum class junction_class_t { keep = 0, lone = 1, onArea = 2, twoTracks = 3, onPointItem = 4 };
junction_class_t classifyJunction(const item_t& item);

// True when the junction is gone.
bool tidyJunction(design_t& design, item_t& junction, bool join);
void tidyItems(design_t& design, std::vector<item_t*>& work, bool loneEnds = false);  // the list ends empty
void tidyAroundItem(design_t& design, item_t* item);
void tidyAroundHeldItem(design_t& design, item_t* item);
void tidyNetJunctions(design_t& design, group_t& group);
// Makes a pad or a copper area the root of the net, and tidies the item that was it before.
void tidyNetStart(design_t& design, net_t& net);
void tidyInsertedItem(design_t& design, item_t* item);
// Joins or trims two tracks where b is attached at a's end; what lies around goes to the work list if there
// is one.
bool tidyTrack(design_t& design, item_t& a, item_t& b, std::vector<item_t*>* work);
item_t* splitTrackInTwo(design_t& design, item_t& track, point_t point);  // the second piece

}  // namespace kavit
