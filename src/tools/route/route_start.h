// Where a manual route starts on the item that the user picked, and on which layer.
#pragma once

#include <optional>

#include "design/items/item.h"
#include "geometry/types.h"

namespace kavit {

struct design_t;

bool pointInRoutingArea(const design_t& design, point_t point);

// What stands for the picked item: the nearer end of a connection, the only pad of a copper area, else
// itself.
item_t& itemToStartOn(const design_t& design, item_t& picked, point_t point);

// The current layer if the item can be routed on it, else the first one where it can; 0 when there is none.
int layerToStartOn(const design_t& design, const item_t& item);

// The pad, via or junction at the point. Tracks and areas get a junction.
item_t& makeStartObject(design_t& design, item_t& item, point_t point);

// Where a route meets a track: the ends of arcs count exactly, which rounding would miss.
point_t pointOntoTrack(point_t point, const edge_t& track);

// The line that the next leg continues: that of a straight track, or of the only one at a junction.
std::optional<line_t> anchorLineOf(const item_t* item);

}  // namespace kavit
