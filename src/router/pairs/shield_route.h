// Lays tracks of a shield net round the tracks of a signal.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;
struct search_t;

// Like other routing, a shield keeps to the active layers and to the routing area.
bool takesShield(const design_t& design, item_t& item);

// One ring for every stretch of tracks that the connected group has on the layers that are routed. What of it
// is in conflict stays only where errors are allowed.
void routeShield(search_t& search, const group_t& signal, net_t& shieldNet);

}  // namespace kavit
