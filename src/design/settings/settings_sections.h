// The sections of the settings file for everything that belongs to the open design: tool options, grids,
// display, reports, layers, view window, optimum spacings.
#pragma once

#include "design/settings/settings_file.h"

namespace kavit {

struct design_t;

// The design must outlive the settings.
void addDesignSections(settings_t& settings, design_t& design);

}  // namespace kavit
