// Pushes for a route by hand. The route's own net stays as it is, so that a session may keep its items; and
// unless errors are allowed, a push that brings anything too close is taken back.
#pragma once

#include <functional>

#include "design/items/item.h"

namespace kavit {

class push_engine_t;
struct design_t;

// `push` answers whether it made the room that it wanted; if not, it is taken back as well.
bool pushOtherNets(design_t& design, net_t& own, const std::function<bool()>& push);

// Neighbours make room for a new track or via, which stays where it is and is not on the board yet.
void pushAwayFromNewItem(push_engine_t& push, item_t& item);

// Whether a track can end on the item on that layer: it has copper there, or gets it.
bool makeRoomOnLayer(push_engine_t& push, item_t& item, int layer);

}  // namespace kavit
