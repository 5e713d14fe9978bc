// Straightens routes after a pass that pushed others aside: joins what runs on in one line, pulls jogs onto
// pads, turns steps into corners.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct router_t;

void cleanUpRoutes(router_t& router, const std::vector<net_t*>& nets);

}  // namespace kavit
