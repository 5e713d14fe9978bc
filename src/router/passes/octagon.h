// Octagons with sides along the axes and at 45 degrees. The loops of delay tuning keep out of those around
// the copper of their own net.
#pragma once

#include <algorithm>
#include <array>

#include "design/items/item.h"

namespace kavit {

class octagon_t {
 public:
  octagon_t() {
    low_.fill(MAXCOORD);
    high_.fill(MINCOORD);
  }
  // The line between two points.
  octagon_t(point_t from, point_t to) {
    const std::array<double, 4> a = valuesOf(from), b = valuesOf(to);
    for (size_t i = 0; i < 4; ++i) {
      low_[i] = std::min(a[i], b[i]);
      high_[i] = std::max(a[i], b[i]);
    }
  }
  bool isEmpty() const { return low_[0] > high_[0]; }

  void add(point_t at) {
    const std::array<double, 4> values = valuesOf(at);
    for (size_t i = 0; i < 4; ++i) {
      low_[i] = std::min(low_[i], values[i]);
      high_[i] = std::max(high_[i], values[i]);
    }
  }
  void add(const edge_t& edge, point_t by);
  void grow(double distance);

  // Touching does not count.
  bool overlaps(const octagon_t& other) const {
    for (size_t i = 0; i < 4; ++i)
      if (high_[i] <= other.low_[i] || other.high_[i] <= low_[i]) return false;
    return true;
  }

 private:
  static std::array<double, 4> valuesOf(point_t at) {
    const double x = at.x, y = at.y;
    return {x, y, x + y, x - y};
  }

  std::array<double, 4> low_, high_;  // extent in x, y, x + y and x - y
};

// Around the copper of an item on a layer; empty when there is none.
octagon_t octagonOf(const item_t& item, int layer);

}  // namespace kavit
