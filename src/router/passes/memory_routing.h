// Straight ways between pads in regular rows, as memory arrays have them. Needs no search.
#pragma once

#include <vector>

#include "design/records/net.h"

namespace kavit {

struct router_t;

struct memory_result_t {
  int marked = 0, routed = 0;
};
memory_result_t memoryRouteSelected(router_t& router);

}  // namespace kavit
