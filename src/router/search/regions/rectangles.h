// Rectangles as the search uses them: whether a track fits through, which part lies nearest to another box,
// and the sides by number. Everything here is asked for every node.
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

// --- Boxes ---

constexpr bool isEmptyBox(const box_t& box) {
  return box.ll.x > box.ur.x || box.ll.y > box.ur.y;
}
constexpr box_t grownBox(const box_t& box, coord_t by) {
  return {{box.ll.x - by, box.ll.y - by}, {box.ur.x + by, box.ur.y + by}};
}
constexpr box_t boxAround(point_t p, coord_t half) {
  return {{p.x - half, p.y - half}, {p.x + half, p.y + half}};
}
// Empty when they are apart.
constexpr box_t boxOverlap(const box_t& a, const box_t& b) {
  return {{std::max(a.ll.x, b.ll.x), std::max(a.ll.y, b.ll.y)},
          {std::min(a.ur.x, b.ur.x), std::min(a.ur.y, b.ur.y)}};
}
// Touching does not count.
constexpr bool boxesOverlapStrictly(const box_t& a, const box_t& b) {
  return a.ll.x < b.ur.x && b.ll.x < a.ur.x && a.ll.y < b.ur.y && b.ll.y < a.ur.y;
}
constexpr bool boxContains(const box_t& outer, const box_t& inner) {
  return outer.ll.x <= inner.ll.x && outer.ll.y <= inner.ll.y && inner.ur.x <= outer.ur.x &&
         inner.ur.y <= outer.ur.y;
}
constexpr point_t clampedPoint(point_t p, const box_t& box) {
  return {std::max(box.ll.x, std::min(p.x, box.ur.x)), std::max(box.ll.y, std::min(p.y, box.ur.y))};
}
// For each axis what both share, or else the end of `box` that lies nearest to the other one.
constexpr box_t clampBoxInto(const box_t& box, const box_t& other) {
  return {clampedPoint(other.ll, box), clampedPoint(other.ur, box)};
}
inline box_t snapRectOutward(const box_t& box, coord_t grid) {
  return {{gridBelow(box.ll.x, grid), gridBelow(box.ll.y, grid)},
          {gridAbove(box.ur.x, grid), gridAbove(box.ur.y, grid)}};
}
inline box_t snapRectToInside(const box_t& box, coord_t grid) {
  return {{gridAbove(box.ll.x, grid), gridAbove(box.ll.y, grid)},
          {gridBelow(box.ur.x, grid), gridBelow(box.ur.y, grid)}};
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
