// Wide lines, arcs and circles that cross the clipping rectangle become filled shapes, which can be cut.
#pragma once

#include "display/clipping/clip_output.h"

namespace kavit::display {

// Each has the width and the ends of the output's viewport, and leaves the attributes as they were.
void outlineWideLine(clip_output_t& output, point_t start, point_t end);
void outlineWideCircle(clip_output_t& output, point_t centre, length_t radius);
void outlineWideArc(clip_output_t& output, const circle_arc_t& arc);

}  // namespace kavit::display
