// Octagons with sides along the axes and at 45 degrees. Tracks in eight directions keep clear of copper when
// they keep out of the octagon around it, and the tightest way past it turns at its corners.
#pragma once

#include <array>
#include <cmath>
#include <numbers>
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
  bool holds(point_t at) const {
    const std::array<double, 4> values = valuesOf(at);
    for (size_t i = 0; i < 4; ++i)
      if (values[i] <= low_[i] || high_[i] <= values[i]) return false;
    return true;
  }
  point_t centre() const {
    return {static_cast<coord_t>((low_[0] + high_[0]) / 2), static_cast<coord_t>((low_[1] + high_[1]) / 2)};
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
// What the centre line of a track must keep out of because of another item.
std::vector<octagon_t> octagonsAround(const design_t& design, const track_item_t& track,
                                      const item_t& obstacle);

// The length of a way from one point to another in eight directions.
inline double wayLength(point_t from, point_t to) {
  const double dx = std::abs(double{1} * to.x - from.x), dy = std::abs(double{1} * to.y - from.y);
  return std::max(dx, dy) + (std::numbers::sqrt2 - 1) * std::min(dx, dy);
}
// Whether one piece does it. Coordinates are whole numbers, so that run and rise may differ by one unit.
inline bool isOneWay(point_t from, point_t to) {
  const int64_t dx = std::abs(int64_t{to.x} - from.x), dy = std::abs(int64_t{to.y} - from.y);
  return dx == 0 || dy == 0 || std::abs(dx - dy) <= 1;
}
// Where such a way can turn: a straight and a diagonal piece go in either order. Twice the end for one piece.
inline std::array<point_t, 2> turnsBetween(point_t from, point_t to) {
  if (isOneWay(from, to)) return {to, to};
  const coord_t dx = to.x - from.x, dy = to.y - from.y, both = std::min(std::abs(dx), std::abs(dy));
  const point_t by{dx > 0 ? both : -both, dy > 0 ? both : -both};
  return {{{to.x - by.x, to.y - by.y}, {from.x + by.x, from.y + by.y}}};
}
// Whether a way over a turn may begin at a pad that is open on these sides. Between two sides both must be.
bool mayLeave(int sides, point_t from, point_t turn, point_t to);

}  // namespace kavit
