// The assignments report: what the design file asks of router and checks.
#pragma once

#include <string>

namespace kavit {

struct design_t;

std::string assignmentsReport(const design_t& design);

}  // namespace kavit
