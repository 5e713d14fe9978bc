// The router's costs in the settings file, and as the texts that the user reads and types. Only the nine
// costs with a key can be set this way.
#pragma once

#include <string>
#include <string_view>

#include "design/settings/settings_file.h"
#include "router/costs/cost_settings.h"

namespace kavit {

// The cost file of the command line comes last: it overrides all settings files. Both must outlive the
// settings.
void addCostSection(settings_t& settings, cost_settings_t& costs);

std::string costText(cost_settings_t& costs, std::string_view key);
// Costs below 0 are 0, factors below 1 are 1.
void setCost(cost_settings_t& costs, std::string_view key, std::string_view text);

}  // namespace kavit
