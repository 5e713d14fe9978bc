/*
 * Joins each new box with the one that costs the least extra area, as long as that costs nothing
 * or the list is full, so there are at most 12.
 */
#include "editor/view/damage.h"

#include <algorithm>

#include "geometry/coordinate.h"

namespace kavit::editor {

namespace {

constexpr size_t MOST_BOXES = 12;

// Both corners belong to the box, so a single point has area 1. Doubles keep large boxes from
// overflowing.
double areaOf(const box_t& box) {
  return (static_cast<double>(box.ur.x) - box.ll.x + 1) * (static_cast<double>(box.ur.y) - box.ll.y + 1);
}

// How much more there is to draw when the two become one.
double wasteOfJoining(box_t one, const box_t& other) {
  const double apart = areaOf(one) + areaOf(other);
  extendBoxByBox(other, one);
  return areaOf(one) - apart;
}

}  // namespace

void damage_t::add(box_t box) {
  if (box.ll.x > box.ur.x || box.ll.y > box.ur.y) return;
  // A box that has grown may now reach others, so it is compared again.
  while (!boxes_.empty()) {
    const auto nearest =
        std::ranges::min_element(boxes_, {}, [&](const box_t& other) { return wasteOfJoining(box, other); });
    if (boxes_.size() < MOST_BOXES && wasteOfJoining(box, *nearest) > 0) break;
    extendBoxByBox(*nearest, box);
    boxes_.erase(nearest);
  }
  boxes_.push_back(box);
}

}  // namespace kavit::editor
