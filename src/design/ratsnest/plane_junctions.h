// Where connections can end on copper areas. A power plane is reached at the point nearest to whatever has to
// be joined to it, not at one place for all.
#pragma once

#include <vector>

#include "design/ratsnest/nodes.h"

namespace kavit {

struct plane_junction_t {
  item_t* area = nullptr;
  point_t position;
};

// What the areas of a net lack. The groups are rooted at their terminals, `nodes` holds these.
std::vector<plane_junction_t> missingPlaneJunctions(const std::vector<item_t*>& areas,
                                                    const std::vector<ratsnest_node_t>& nodes);

}  // namespace kavit
