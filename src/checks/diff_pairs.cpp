/*
 * Shows a differential pair from the side of either of its nets, for one net by search or for all
 * nets as a map. Both take the pairs in the design's order and the first one of a net counts, so
 * they agree.
 */
#include "checks/diff_pairs.h"

#include "design/design.h"

namespace kavit {

namespace {

// Of a valid pair. The pads of one net stand before those of the other.
net_pair_t pairSeenFrom(const diff_pair_t& pair, bool fromSecond) {
  const auto& pads = pair.pads;
  const size_t own = fromSecond ? 2 : 0, other = 2 - own;
  return {&pair, pads[other]->net(), pads[own], pads[own + 1], pads[other], pads[other + 1]};
}

bool isWhole(const diff_pair_t& pair) {
  // Must hold before pairSeenFrom is called, which reads pads 0 to 3 unchecked.
  return pair.valid && pair.pads.size() == 4;
}

}  // namespace

std::optional<net_pair_t> findDiffPairOfNet(const design_t& design, const net_t& net) {
  for (const auto& pair : design.diffPairs) {
    if (!isWhole(*pair)) continue;
    for (const bool fromSecond : {false, true})
      if (pair->pads[fromSecond ? 2 : 0]->net() == &net) return pairSeenFrom(*pair, fromSecond);
  }
  return std::nullopt;
}

std::unordered_map<const net_t*, net_pair_t> diffPairsByNet(const design_t& design) {
  std::unordered_map<const net_t*, net_pair_t> pairs;
  for (const auto& pair : design.diffPairs) {
    if (!isWhole(*pair)) continue;
    // emplace leaves an existing entry alone, so a later pair never replaces the first.
    for (const bool fromSecond : {false, true})
      pairs.emplace(pair->pads[fromSecond ? 2 : 0]->net(), pairSeenFrom(*pair, fromSecond));
  }
  return pairs;
}

}  // namespace kavit
