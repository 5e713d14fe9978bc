// The area that routing is confined to. A design may have several; the current one alone is on the board.
#pragma once

#include <string>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// Null: no area, routing goes everywhere.
void setRoutingArea(design_t& design, area_item_t* area);
// False, and nothing changes, when no area has this name. Its case only matters where areas differ by it.
bool selectRoutingAreaByName(design_t& design, const std::string& name);

// Around the current area, or all that is on the board.
box_t routingAreaBox(const design_t& design);
// How far new ways may lead. Where no outline says so, tracks that run along the edge must not push it out
// little by little: only their centre lines count. Looks at every item then.
box_t boxForWays(const design_t& design);
// Within the current area, on a layer that is active.
bool itemInRoutingArea(const design_t& design, item_t& item);
// Within the current area, whatever its layers are.
bool itemWithinArea(const design_t& design, item_t& item);
// What a new way must leave where it is, though nothing leads there any more.
bool isOutOfReach(const design_t& design, item_t& item);
// Whether a point lies beside the board or outside the current area. Checks measure how far it is to the
// edge, whichever side of it an item is on.
bool liesOutside(const design_t& design, point_t at, layer_span_t layers);
// The same of the ends of a connection, also where a track that has gone along with a parked component ends.
bool leadsOutside(const design_t& design, const item_t& connection);
// Whether routing may go on from every item attached to this one.
bool contactsOnActiveLayers(const design_t& design, const item_t& item);

}  // namespace kavit
