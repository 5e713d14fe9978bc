// Changes items in place; contacts, connections and the spatial tree follow.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

// keepRecord: a component's bond pad moves without its entry in the component's record.
void translateItem(design_t& design, item_t& item, coord_t dx, coord_t dy, bool keepRecord = false);
void moveItemToPoint(design_t& design, item_t& item, point_t point);
// The same item, or the one that took its place when the track's kind of record changed.
item_t* setTrackEnds(design_t& design, item_t& track, point_t start, point_t end);
item_t* moveTrackEndPoint(design_t& design, item_t& track, point_t from, point_t to);
item_t* snapTrackToContacts(design_t& design, item_t& track);
void setTrackWidth(design_t& design, item_t& track, coord_t width);

}  // namespace kavit
