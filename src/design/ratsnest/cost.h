// What a new link between two terminals costs, and which of two links is the better one.
#pragma once

#include <cstdint>
#include <limits>

#include "design/ratsnest/nodes.h"

namespace kavit {

constexpr int32_t NO_COMMON_LAYER = std::numeric_limits<int32_t>::max();

// Without a look at the layers. Never falls when dx or dy (both positive) grows.
int32_t distanceCost(ratsnest_mode_t mode, int64_t dx, int64_t dy);
int32_t minconCost(ratsnest_mode_t mode, const ratsnest_node_t& a, const ratsnest_node_t& b);

// Most of what decides between two links, as one number to compare: links between nodes that may take
// connections come first, then those between ends of copper, then the cheaper ones. Ranks may be added.
inline int64_t nodeRank(const ratsnest_node_t& node) {
  return static_cast<int64_t>((node.terminal ? 0 : 8) + (node.through ? 1 : 0)) << 34;
}
inline int64_t linkRank(const ratsnest_node_t& a, const ratsnest_node_t& b, int64_t cost) {
  return nodeRank(a) + nodeRank(b) + cost;
}
// A junction, via or bond pad at the end of its copper.
inline bool isOpen(const ratsnest_node_t& node) {
  return !node.pin && node.links < 2;
}

// -1 when the link a1-b1 is preferred, 1 when a2-b2 is. 0 only for links between the same places.
int minconCompare(const ratsnest_node_t& a1, const ratsnest_node_t& b1, int64_t cost1,
                  const ratsnest_node_t& a2, const ratsnest_node_t& b2, int64_t cost2);
// The same for links of equal rank.
int compareEqualRank(const ratsnest_node_t& a1, const ratsnest_node_t& b1, const ratsnest_node_t& a2,
                     const ratsnest_node_t& b2);

}  // namespace kavit
