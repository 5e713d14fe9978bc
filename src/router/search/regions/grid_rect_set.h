// Places on a grid where something has room, as overlapping rectangles that are each as large as can be. Via
// sites are what obstacle after obstacle leaves of such a set. Nothing is allocated once a set has grown.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "geometry/coordinate.h"
#include "geometry/types.h"

namespace kavit {

struct grid_rect_t {
  box_t box;          // its corners lie on the grid
  int level = 0;      // of what must give way there, and its price; see crossing_t
  int32_t price = 0;  // never higher where the level is lower
};

class grid_rect_set_t {
 public:
  // Empty, on a grid that may be another one than before.
  void reset(coord_t grid);
  // Adds the part of a box that lies on the grid.
  void add(const box_t& box, int level = 0, int32_t price = 0);

  // Takes away the places strictly inside the box, except for those in `kept`.
  void subtract(const box_t& box) {
    if (!rects_.empty() && boxesOverlapStrictly(box, bounds_)) cut(box);
  }
  void subtract(const box_t& box, const box_t& kept);
  // Gives the places strictly inside the box at least this level and price.
  void raise(const box_t& box, int level, int32_t price);

  // Of many rectangles, drops those that reach no farther than that beyond a larger one. Slanted obstacles
  // leave hundreds that differ by a step or two.
  void thinOut(coord_t least);

  bool empty() const { return rects_.empty(); }
  const std::vector<grid_rect_t>& rects() const { return rects_; }

 private:
  bool cut(const box_t& box);
  void addPiece(const grid_rect_t& piece, size_t first);
  void addRect(const grid_rect_t& rect);

  coord_t grid_ = 0;
  box_t bounds_;  // of all that was ever added
  std::vector<grid_rect_t> rects_;
  std::vector<grid_rect_t> cut_;  // what the last cut went through, as it was before
  std::vector<grid_rect_t> touching_;
};

// Where the reference point of a cell may be that lies in a room, and, strictly inside the result, where it
// would overlap an obstacle. The cell is given relative to the point.
constexpr box_t placesInRoom(const box_t& cell, const box_t& room) {
  return {{room.ll.x - cell.ll.x, room.ll.y - cell.ll.y}, {room.ur.x - cell.ur.x, room.ur.y - cell.ur.y}};
}
constexpr box_t placesOnObstacle(const box_t& cell, const box_t& obstacle) {
  return {{obstacle.ll.x - cell.ur.x, obstacle.ll.y - cell.ur.y},
          {obstacle.ur.x - cell.ll.x, obstacle.ur.y - cell.ll.y}};
}

// What remains of a rectangle beside another one grown by a gap: pieces without overlaps, on its left, on its
// right, below and above. Those without area may be lines; those that do not exist are empty boxes.
std::array<box_t, 4> rectDifference(const box_t& taken, const box_t& from, coord_t gap);

}  // namespace kavit
