// The differential pair listing: how long the two nets of each pair are, and how much of them runs side by
// side.
#pragma once

#include "reports/tables/sortable_table.h"

namespace kavit {

struct design_t;
struct net_t;

// A row for each pair that one of the nets belongs to; the nets of valid pairs hang from their first
// terminals afterwards. Columns: name, valid, signal, first and second pad, length, vias, parallel.
sortable_table_t diffPairList(design_t& design, const std::vector<net_t*>& nets);

}  // namespace kavit
