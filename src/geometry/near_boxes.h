// Boxes of two lists that touch, found without a comparison of all with all.
#pragma once

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <utility>
#include <vector>

#include "geometry/coordinate.h"

namespace kavit {

// For each box of one list its neighbours in the other, as places in the lists. Those of one box come one
// after the other and in the order of their list.
template <class Visit>
class near_boxes_t {
 public:
  near_boxes_t(const std::vector<box_t>& boxes, const std::vector<box_t>& others, Visit visit)
      : boxes_(boxes), others_(others), visit_(std::move(visit)) {}

  void visitAll() { visitAmong(placesOf(boxes_), placesOf(others_), MOST_CUTS); }

 private:
  using places_t = std::vector<size_t>;
  static constexpr int MOST_CUTS = 24;
  static constexpr size_t FEW_PAIRS = 2048;

  static places_t placesOf(const std::vector<box_t>& boxes) {
    places_t places(boxes.size());
    std::iota(places.begin(), places.end(), size_t{0});
    return places;
  }

  void compareAll(const places_t& places, const places_t& others) {
    for (const size_t place : places)
      for (const size_t other : others)
        if (boxesOverlap(boxes_[place], others_[other])) visit_(place, other);
  }

  // Along x or y, where the fewer boxes lie across the middle.
  void visitAmong(const places_t& places, const places_t& others, int cuts) {
    if (cuts == 0 || places.size() * others.size() <= FEW_PAIRS) return compareAll(places, others);
    box_t around;
    for (const size_t place : places) extendBoxByBox(boxes_[place], around);
    const point_t middle = boxCentre(around);
    const auto sideOf = [middle](const box_t& box, bool alongX) {
      const coord_t low = alongX ? box.ll.x : box.ll.y, high = alongX ? box.ur.x : box.ur.y;
      const coord_t cut = alongX ? middle.x : middle.y;
      return high < cut ? -1 : low > cut ? 1 : 0;
    };
    const auto countAcross = [&](bool alongX) {
      return std::ranges::count_if(places, [&](size_t place) { return sideOf(boxes_[place], alongX) == 0; });
    };
    const bool alongX = countAcross(true) < countAcross(false);
    places_t parts[3], nearby[2];
    for (const size_t place : places)
      parts[static_cast<size_t>(sideOf(boxes_[place], alongX) + 1)].push_back(place);
    for (const size_t other : others) {
      const int side = sideOf(others_[other], alongX);
      if (side <= 0) nearby[0].push_back(other);
      if (side >= 0) nearby[1].push_back(other);
    }
    compareAll(parts[1], others);
    visitAmong(parts[0], nearby[0], cuts - 1);
    visitAmong(parts[2], nearby[1], cuts - 1);
  }

  const std::vector<box_t>&boxes_, &others_;
  Visit visit_;
};

}  // namespace kavit
