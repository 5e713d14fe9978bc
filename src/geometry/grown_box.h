// A box with a margin around it, which stays within the range of coordinates however large the margin is.
#pragma once

#include <algorithm>
#include <cstdint>

#include "runtime/point.h"

namespace kavit {

// Not for the empty box.
inline box_t grownWithinRange(const box_t& box, int64_t dx, int64_t dy) {
  const auto clamped = [](int64_t value) {
    return static_cast<coord_t>(std::clamp<int64_t>(value, MINCOORD, MAXCOORD));
  };
  return {{clamped(box.ll.x - dx), clamped(box.ll.y - dy)}, {clamped(box.ur.x + dx), clamped(box.ur.y + dy)}};
}
inline box_t grownWithinRange(const box_t& box, int64_t by) {
  return grownWithinRange(box, by, by);
}

}  // namespace kavit
