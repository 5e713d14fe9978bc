// The query: all about each selected item.
#pragma once

#include "reports/report.h"

namespace kavit {

struct design_t;

// A block for each item, then for each error marker. Ends early when the user interrupts.
report_t queryReport(design_t& design);

}  // namespace kavit
