// What decides between ways through the same free space: corners, length by the direction of each layer,
// whether they keep to the grid, what they cross, and the room that they leave to others. In hundredths of
// the search's costs.
#pragma once

#include <array>
#include <cstdint>
#include <limits>

#include "design/design.h"
#include "geometry/types.h"

namespace kavit {

struct search_t;

constexpr int64_t BLOCKED_WAY = std::numeric_limits<int64_t>::max() / 8;

class way_prices_t {
 public:
  explicit way_prices_t(const search_t& search);

  int64_t bend() const { return bend_; }
  // For a track that leaves a pin off the grid on the pin's own line: more than the corner that leads onto
  // the grid.
  int64_t offGrid() const { return 2 * bend_; }
  int64_t along(int layer, bool horizontal) const { return along_[horizontal][static_cast<size_t>(layer)]; }
  int64_t move(point_t from, point_t to, int layer) const;
  int64_t crowdedPin() const { return crowdedPin_; }

 private:
  int64_t bend_, crowdedPin_;
  std::array<std::array<int64_t, 256>, 2> along_{};  // upright, level
};

// Of an item that a track or via is in conflict with, as far as it may be crossed, and of everything that one
// on the board is in conflict with.
int64_t crossingPrice(const search_t& search, const item_t& other);
int64_t conflictsPrice(search_t& search, item_part_t& part);

}  // namespace kavit
