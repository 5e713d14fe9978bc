// Mitring: cuts the corners of orthogonal tracks by a piece at 45 degrees, or by an arc where the user wants
// curved routes.
#pragma once

#include <vector>

#include "design/items/item.h"
#include "tools/left_over.h"

namespace kavit {

struct design_t;

left_over_t mitreSelectedNets(design_t& design);
// Corners and branches at the ends of selected tracks. Each mitre is as large as the tracks, the user's
// limits and the spacing to other copper allow.
left_over_t mitreNets(design_t& design, const std::vector<net_t*>& nets);

}  // namespace kavit
