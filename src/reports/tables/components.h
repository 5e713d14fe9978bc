// The component report: where the components stand and what they are made of.
#pragma once

#include <functional>

#include "reports/tables/sortable_table.h"

namespace kavit {

struct component_t;
struct design_t;

// A row for each component with a selected pad. Columns: name, x, y, rotation, swapped, fixed, part, package,
// symbol, alternate, footprint.
sortable_table_t componentReportList(const design_t& design,
                                     const std::function<bool(const component_t&)>& hasFootprint);

}  // namespace kavit
