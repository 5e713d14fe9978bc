// Takes out what lies around a conflict, so that the nets there can begin anew in another order.
#pragma once

#include <random>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct router_t;

// Chooses one of the conflicts of these nets, and how far around it all ways go. Returns whose they were.
std::vector<net_t*> clearAroundConflict(router_t& router, const std::vector<net_t*>& nets,
                                        std::minstd_rand& random);

}  // namespace kavit
