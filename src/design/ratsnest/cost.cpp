/*
 * Prices a link between two nodes and decides which of two links is better. The distance is
 * weighed by mode, after a layer test in reconnect mode. A comparison goes from rank to open ends
 * to position, so the choice does not hang on the order in which links are looked at.
 */
#include "design/ratsnest/cost.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

int32_t saturated(int64_t cost) {
  return static_cast<int32_t>(std::min<int64_t>(cost, std::numeric_limits<int32_t>::max()));
}

// -1 for a link that rises to the right, 1 for one that falls, 0 for a level or upright one.
int slope(point_t p, point_t q) {
  if (p.x == q.x || p.y == q.y) return 0;
  return (p.x < q.x) == (p.y < q.y) ? -1 : 1;
}

int firstDifference(std::initializer_list<std::pair<int, int>> values) {
  for (const auto& [first, second] : values)
    if (first != second) return first < second ? -1 : 1;
  return 0;
}

}  // namespace

// For dx 100 and dy 40 the modes give 25 + 10 = 35, 4 * 25 + 6 * 10 = 160, and 107. The first
// needs no cap: 32-bit coordinates differ by at most 4294967295, and twice its quarter is
// 2147483646.
int32_t distanceCost(ratsnest_mode_t mode, int64_t dx, int64_t dy) {
  switch (mode) {
    case ratsnest_mode_t::minimum:
      return static_cast<int32_t>(dx / 4 + dy / 4);
    case ratsnest_mode_t::reconnect:
      return saturated(4 * (std::max(dx, dy) / 4) + 6 * (std::min(dx, dy) / 4));
    case ratsnest_mode_t::daisy:
      return saturated(static_cast<int64_t>(std::sqrt(static_cast<double>(dx * dx + dy * dy))));
  }
  programFailure();
}

int32_t minconCost(ratsnest_mode_t mode, const ratsnest_node_t& a, const ratsnest_node_t& b) {
  if (mode == ratsnest_mode_t::reconnect &&
      !(a.item->layers.meets(b.item->layers) && layerSpansOverlap(*a.item, *b.item)))
    return NO_COMMON_LAYER;
  return distanceCost(mode, std::abs(int64_t{a.position.x} - b.position.x),
                      std::abs(int64_t{a.position.y} - b.position.y));
}

int minconCompare(const ratsnest_node_t& a1, const ratsnest_node_t& b1, int64_t cost1,
                  const ratsnest_node_t& a2, const ratsnest_node_t& b2, int64_t cost2) {
  const int64_t rank1 = linkRank(a1, b1, cost1), rank2 = linkRank(a2, b2, cost2);
  if (rank1 != rank2) return rank1 < rank2 ? -1 : 1;
  return compareEqualRank(a1, b1, a2, b2);
}

int compareEqualRank(const ratsnest_node_t& a1, const ratsnest_node_t& b1, const ratsnest_node_t& a2,
                     const ratsnest_node_t& b2) {
  const int open1 = isOpen(a1) + isOpen(b1), open2 = isOpen(a2) + isOpen(b2);
  if (open1 != open2) return open1 > open2 ? -1 : 1;
  // A box does not tell its two diagonals apart, so the slope comes last: (0,0)-(4,3) has -1 and
  // wins over (0,3)-(4,0) with 1.
  const box_t box1 = boxOfTwoPoints(a1.position, b1.position);
  const box_t box2 = boxOfTwoPoints(a2.position, b2.position);
  return firstDifference({{box1.ll.x, box2.ll.x},
                          {box1.ll.y, box2.ll.y},
                          {box1.ur.x, box2.ur.x},
                          {box1.ur.y, box2.ur.y},
                          {slope(a1.position, b1.position), slope(a2.position, b2.position)}});
}

}  // namespace kavit
