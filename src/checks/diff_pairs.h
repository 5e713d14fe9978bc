// Differential pairs as seen from one of their nets. Router, reports and tools ask for them.
#pragma once

#include <optional>
#include <unordered_map>

#include "design/items/item.h"
#include "design/records/component.h"

namespace kavit {

struct design_t;

struct net_pair_t {
  const diff_pair_t* pair = nullptr;
  net_t* partner = nullptr;
  pad_item_t *first = nullptr, *second = nullptr;                // terminals of the net itself
  pad_item_t *partnerFirst = nullptr, *partnerSecond = nullptr;  // and of its partner

  net_pair_t swapped() const { return {pair, first->net(), partnerFirst, partnerSecond, first, second}; }
};

// The first valid pair that the net belongs to.
std::optional<net_pair_t> findDiffPairOfNet(const design_t& design, const net_t& net);
// The same for all nets at once.
std::unordered_map<const net_t*, net_pair_t> diffPairsByNet(const design_t& design);

}  // namespace kavit
