// The colour maps as the section `.colour` of the settings file.
#pragma once

#include "editor/view/colour_maps.h"
#include "runtime/files/token_file.h"

namespace kavit::editor {

void writeColourSection(token_file_t& file, const design_t& design, const colour_maps_t& maps);
// The section has all patterns, but perhaps not all layers and items. The other layers keep the colours that
// "*" has in `maps`, the other items get their defaults. A word that is no colour is a failure_t.
colour_maps_t readColourSection(token_file_t& file, design_t& design, colour_maps_t maps);

}  // namespace kavit::editor
