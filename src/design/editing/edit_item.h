// Changes items in place; contacts, connections and the spatial tree follow.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

// keepRecord: a component's bond pad moves without its entry in the component's record. Power planes stay.
void translateItem(design_t& design, item_t& item, coord_t dx, coord_t dy, bool keepRecord = false);
void moveItemToPoint(design_t& design, item_t& item, point_t point);

// Tracks. They remain the same item, whatever kind they become, and keep their bulge.
item_t* setTrackEnds(design_t& design, item_t& track, point_t start, point_t end);
item_t* moveTrackEndPoint(design_t& design, item_t& track, point_t from, point_t to);
// Both ends go to where the pads, vias and junctions stand that are attached there.
item_t* snapTrackToContacts(design_t& design, item_t& track);
void setTrackWidth(design_t& design, item_t& track, coord_t width);
// A new centre line and width at once.
void reshapeTrack(design_t& design, item_t& track, const edge_t& edge, coord_t width);

}  // namespace kavit
