// A coordinate and a pair of them. They stand here because the board and the windows that show it both speak of
// points, and know nothing else of each other.
#pragma once

#include <cstdint>

namespace kavit {

using coord_t = int32_t;  // on a board one unit is 10 nm

struct point_t {
  coord_t x = 0, y = 0;
  friend bool operator==(const point_t&, const point_t&) = default;
};

}  // namespace kavit
