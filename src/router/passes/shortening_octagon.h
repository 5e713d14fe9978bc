// Octagons with sides along the axes and at 45 degrees. Tracks in eight directions keep clear of copper when
// they keep out of the octagon around it, and the tightest way past it turns at its corners.
#pragma once

#include <array>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

class octagon_t {
 public:
  octagon_t() {
    low_.fill(MAXCOORD);
    high_.fill(MINCOORD);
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
  bool holds(point_t at) const {
    const std::array<double, 4> values = valuesOf(at);
    for (size_t i = 0; i < 4; ++i)
      if (values[i] <= low_[i] || high_[i] <= values[i]) return false;
    return true;
  }
  // Those of the smallest octagon around this one whose sides lie on the grid.
  std::array<point_t, 8> corners(coord_t grid) const;

 private:
  static std::array<double, 4> valuesOf(point_t at) {
    const double x = at.x, y = at.y;
    return {x, y, x + y, x - y};
  }

  std::array<double, 4> low_, high_;  // extent in x, y, x + y and x - y
};

// Around the copper of an item on a layer; empty when there is none.
octagon_t octagonOf(const item_t& item, int layer);
// What the centre line of a track must keep out of because of another item. Empty for outlines that it must
// stay within.
octagon_t octagonAround(const design_t& design, const track_item_t& track, const item_t& obstacle);

// The length of a way from one point to another in eight directions.
double wayLength(point_t from, point_t to);
// Whether one piece does it. Coordinates are whole numbers, so that run and rise may differ by one unit.
bool isOneWay(point_t from, point_t to);

}  // namespace kavit
