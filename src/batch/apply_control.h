// Restricts a loaded design to the part that a control file names.
#pragma once

#include "batch/route_control_file.h"

namespace kavit {

struct design_t;

// False where the design has no such area.
bool applyControlArea(design_t& design, const route_control_t& control);
void applyControlLayers(design_t& design, const route_control_t& control);
void applyControlNets(design_t& design, const route_control_t& control);  // selects exactly these

}  // namespace kavit
