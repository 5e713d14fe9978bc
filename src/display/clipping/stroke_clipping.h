// Clipping whatever is drawn outside a filled shape: lines, arcs, circles, discs, fingers and bullets.
#pragma once

#include "display/clipping/clip_output.h"

namespace kavit::display {

// These two are drawn from the pen of the output's viewport, and the circle about it.
void clipLine(clip_output_t& output, point_t end);
void clipArc(clip_output_t& output, const circle_arc_t& arc);
void clipCircle(clip_output_t& output, length_t radius);
// FCIRCLEOP or CFILLOP.
void clipDisc(clip_output_t& output, dsp_order_t order, point_t centre);
// FINGEROP or BULLETOP: kept or left out as a whole.
void clipMarker(clip_output_t& output, dsp_order_t order, bool limitCoordinates);

}  // namespace kavit::display
