// Rectangles as the search uses them: the sides by number, and whether a track fits through. Everything here
// is asked for every node.
#pragma once

#include "design/items/item.h"
#include "geometry/grid.h"
#include "geometry/types.h"

namespace kavit {

// --- Sides: 0 left, 1 bottom, 2 right, 3 top; their bits are those of side_t ---

constexpr int sideBit(int side) {
  return 1 << side;
}
constexpr int oppositeSide(int side) {
  return (side + 2) & 3;
}
constexpr int oppositeSides(int sides) {
  return ((sides << 2) | (sides >> 2)) & ALL_SIDES;
}
// Whether a side looks towards larger coordinates.
constexpr bool isFarSide(int side) {
  return side >= 2;
}
// The coordinate of a box on a side.
constexpr coord_t& sideOf(box_t& box, int side) {
  point_t& corner = isFarSide(side) ? box.ur : box.ll;
  return side % 2 == 0 ? corner.x : corner.y;
}
constexpr coord_t sideOf(const box_t& box, int side) {
  const point_t& corner = isFarSide(side) ? box.ur : box.ll;
  return side % 2 == 0 ? corner.x : corner.y;
}
// The box with one side moved. In inner loops this is quicker than to write through sideOf: a processor waits
// when a whole box is read of which a part was just written.
constexpr box_t withSide(const box_t& box, int side, coord_t at) {
  return {{side == 0 ? at : box.ll.x, side == 1 ? at : box.ll.y},
          {side == 2 ? at : box.ur.x, side == 3 ? at : box.ur.y}};
}

// --- Tracks through rectangles ---

// Whether a grid line with a margin on both sides runs between two coordinates.
inline bool rangeFitsGrid(coord_t low, coord_t high, coord_t grid, coord_t margin) {
  return gridAbove(low + margin, grid) <= gridBelow(high - margin, grid);
}
// The sides of `sides` through whose middle a grid line runs that keeps the margin from the corners.
inline int fittingSides(const box_t& box, int sides, coord_t grid, coord_t margin) {
  int fitting = 0;
  if ((sides & LEFT_RIGHT) && rangeFitsGrid(box.ll.y, box.ur.y, grid, margin)) fitting |= sides & LEFT_RIGHT;
  if ((sides & BOTTOM_TOP) && rangeFitsGrid(box.ll.x, box.ur.x, grid, margin)) fitting |= sides & BOTTOM_TOP;
  return fitting;
}
// Whether a track with that half width can pass through one of the sides on the grid.
inline bool rectFitsGrid(const box_t& box, int sides, coord_t grid, coord_t margin) {
  return fittingSides(box, sides, grid, margin) != 0;
}

}  // namespace kavit
