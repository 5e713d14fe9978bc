// What is wrong with the routing of one net.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;
struct router_t;

// Checks everything of the net that may move. Returns whether all of it is clear.
bool checkNetClearance(router_t& router, net_t& net);
// The same for one item of the net whose conflicts were last begun.
bool checkItemClearance(router_t& router, item_t& item);
// Brings the net's count of delay violations up to date, with errors in its pin order and stubs.
void checkNetDelays(design_t& design, net_t& net);
// Where open connections lead off says nothing about the routing, unless that passes pins by.
bool isOrderJudged(const design_t& design, const net_t& net);
// All of it and what may not move, with marks on what breaks the pin order: for a board that is handed over.
void markNetErrors(router_t& router, net_t& net);

}  // namespace kavit
