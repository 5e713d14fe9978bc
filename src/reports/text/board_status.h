// The board status report: counts and lengths of the whole design, and its error markers. It checks nothing.
#pragma once

#include <string>

namespace kavit {

struct design_t;

std::string boardStatusReport(const design_t& design);

}  // namespace kavit
