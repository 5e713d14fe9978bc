// The route control file, which tells the router what to do.
#pragma once

#include <string>

#include "bulkrun/parameters.h"

namespace kavit::bulkrun {

enum class router_op_t { memory, single, multi, smooth, mitre, fatten, optimum_spacing, fix, unfix, unroute };

// Of the job's design; one that does not tell counts as old.
int jobVersion(const std::string& job);
constexpr int PRESENT_VERSION = 6;

// Its whole text. The patterns follow the way in which the job's design names its nets.
std::string routeControlText(const parameters_t& parameters, router_op_t operation);

}  // namespace kavit::bulkrun
