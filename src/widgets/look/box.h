// The rectangle that all widgets are laid out with.
#pragma once

#include <cstdint>

#include "runtime/point.h"

namespace kavit {

// In world units with y pointing up; both corners belong to it.
struct dtl_box_t {
  point_t ll, ur;

  coord_t width() const { return ur.x - ll.x + 1; }
  coord_t height() const { return ur.y - ll.y + 1; }
  point_t upperLeft() const { return {ll.x, ur.y}; }
  point_t lowerRight() const { return {ur.x, ll.y}; }
  point_t centre() const {
    return {static_cast<coord_t>((int64_t{ll.x} + ur.x) / 2),
            static_cast<coord_t>((int64_t{ll.y} + ur.y) / 2)};
  }
  dtl_box_t shrunk(coord_t dx, coord_t dy) const { return {{ll.x + dx, ll.y + dy}, {ur.x - dx, ur.y - dy}}; }
  dtl_box_t shrunk(coord_t by) const { return shrunk(by, by); }
  dtl_box_t grown(coord_t by) const { return shrunk(-by); }
  dtl_box_t movedBy(point_t d) const { return {{ll.x + d.x, ll.y + d.y}, {ur.x + d.x, ur.y + d.y}}; }

  friend bool operator==(const dtl_box_t&, const dtl_box_t&) = default;
};

}  // namespace kavit
