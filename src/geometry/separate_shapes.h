// Outlines and their cut-outs, drawn anew where these overlap. What measures a shape or covers it with
// rectangles follows its edges, and an edge that lies within a cut-out is the border of nothing.
#pragma once

#include "geometry/shape.h"

namespace kavit {

struct separate_shapes_t {
  shape_list_t outlines, holes;
  shape_list_t islands = {};  // outlines within holes of others; what is cut out of one is part of it
};

// The same area in shapes that do not touch, unless in corners: outlines less all holes, which may overlap
// and reach over the outlines. Shapes that touch no others stay as they are.
separate_shapes_t separateShapes(const shape_list_t& outlines, const shape_list_t& holes);

}  // namespace kavit
