// Arithmetic on the boxes that widgets are laid out with: y points up, and both corners belong to the box.
#pragma once

#include <cstdint>

#include "runtime/point.h"

namespace kavit::widgets {

// Both corners count, hence the 1: a box from 0 to 9 is 10 wide.
constexpr coord_t widthOf(const box_t& box) {
  return box.ur.x - box.ll.x + 1;
}
constexpr coord_t heightOf(const box_t& box) {
  return box.ur.y - box.ll.y + 1;
}
constexpr point_t upperLeft(const box_t& box) {
  return {box.ll.x, box.ur.y};
}
constexpr point_t lowerRight(const box_t& box) {
  return {box.ur.x, box.ll.y};
}

// The sum is taken in 64 bits, since two large coordinates could overflow before they are halved.
// The fraction is dropped towards zero: 0 and 5 give 2, -5 and 0 give -2.
constexpr point_t centreOf(const box_t& box) {
  return {static_cast<coord_t>((int64_t{box.ll.x} + box.ur.x) / 2),
          static_cast<coord_t>((int64_t{box.ll.y} + box.ur.y) / 2)};
}

// Nothing keeps the corners from crossing: 0 to 9 shrunk by 5 becomes 5 to 4, of width 0.
constexpr box_t shrunk(const box_t& box, coord_t dx, coord_t dy) {
  return {{box.ll.x + dx, box.ll.y + dy}, {box.ur.x - dx, box.ur.y - dy}};
}
constexpr box_t shrunk(const box_t& box, coord_t by) {
  return shrunk(box, by, by);
}
constexpr box_t grown(const box_t& box, coord_t by) {
  return shrunk(box, -by);
}

constexpr point_t movedBy(point_t point, point_t offset) {
  return {point.x + offset.x, point.y + offset.y};
}
constexpr box_t movedBy(const box_t& box, point_t offset) {
  return {movedBy(box.ll, offset), movedBy(box.ur, offset)};
}

}  // namespace kavit::widgets
