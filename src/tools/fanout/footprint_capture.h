// Stores the fan-outs of the components of selected pads as footprints.
#pragma once

#include <functional>

namespace kavit {

class footprint_options_t;
struct design_t;

// They are merged with the footprint file and written to the output file, which is the footprint file from
// then on. `mayReplace` is asked when that exists. True when they were written.
bool writeFootprints(design_t& design, footprint_options_t& options, const std::function<bool()>& mayReplace);

}  // namespace kavit
