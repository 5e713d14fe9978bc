// Joins the pins of one group one after another, without branches, and keeps the whole short.
#pragma once

#include <cstdint>
#include <vector>

#include "design/ratsnest/link_forest.h"
#include "design/ratsnest/nodes.h"

namespace kavit {

// A cost that rules something out. Sums of costs stop here.
constexpr int32_t IMPOSSIBLE = 1000000000;

struct daisy_chain_t {
  std::vector<int> way;                // from the start to the exit, copper included
  std::vector<ratsnest_link_t> links;  // that it needs
};

// `start` may belong to the group before. The chain ends where copper leads to later groups; where there is
// no such node, the nodes' exit costs have a say in it.
daisy_chain_t buildDaisyChain(const ratsnest_t& ratsnest, const link_forest_t& forest,
                              const pin_group_t& group, int start);

}  // namespace kavit
