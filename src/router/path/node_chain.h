// The way that a search took: its nodes from a reached target back to a seed.
#pragma once

#include <vector>

#include "router/search/search_node.h"

namespace kavit {

struct search_t;

struct chain_node_t {
  const search_node_t* node = nullptr;
  point_t entry;  // where the way comes into the node
};

// Target first, seed last. Empty when no way leads back.
std::vector<chain_node_t> buildNodeChain(search_t& search, const search_node_t& target);

}  // namespace kavit
