// Puts the outlines and areas of a design file on the board: board outline, routing areas, keep-outs, text,
// profiles, copper and power planes.
#pragma once

#include "geometry/types.h"

namespace kavit {

struct design_t;

// At load. Nets must be there already: those of power planes learn that they have one.
void createAreaItems(design_t& design);

// Planes may be drawn without limits in a file; their outlines are cut down to the box of everything else.
void clampOutlinesToExtent(design_t& design, const box_t& extent);

}  // namespace kavit
