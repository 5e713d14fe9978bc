// The component report: where the components stand and what they are made of.
#pragma once

#include "reports/tables/sortable_table.h"

namespace kavit {

struct design_t;

// A row for each component with a selected pad. Columns: name, x, y, rotation, swapped, fixed, part, package,
// symbol, alternate, and whether the footprint file, if one is named, has a footprint for it.
sortable_table_t componentReportList(const design_t& design, const std::string& footprintFile);

}  // namespace kavit
