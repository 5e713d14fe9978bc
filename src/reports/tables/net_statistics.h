// Net statistics: how much of each net is routed, how long it is, and how long it would have to be.
#pragma once

#include "reports/tables/sortable_table.h"

namespace kavit {

struct design_t;
struct net_t;

// Columns: name, connections, those left, lengths unrouted, routed, angled and wrong way, ratio of routed to
// unrouted length, vias, blind and buried ones, modified. Two rows or more have their totals as the footer.
sortable_table_t netStatisticsList(design_t& design, const std::vector<net_t*>& nets);

}  // namespace kavit
