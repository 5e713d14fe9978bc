// Copies, turns and mirrors the fan-outs of selected pads. One that would not fit, or would touch other
// copper of its net, is left out.
#pragma once

#include "tools/left_over.h"

namespace kavit {

class footprint_options_t;
struct design_t;

// Each to the next pad of the component that has none. Nothing happens when pads of two components are
// selected.
left_over_t copyFootprints(design_t& design, const footprint_options_t& options);

// About the pad's centre: by the user's angle, or across the component's vertical or horizontal axis.
enum class fanout_transform_t { rotate, mirror, flip };
left_over_t transformFootprints(design_t& design, const footprint_options_t& options,
                                fanout_transform_t transform);

}  // namespace kavit
