// What decides between two ways through the same free space: their corners, their length by the direction of
// each layer, and whether they keep to the grid. In hundredths of the search's costs.
#pragma once

#include <array>
#include <cstdint>

#include "design/design.h"
#include "router/costs/move_costs.h"
#include "router/router.h"

namespace kavit {

class way_prices_t {
 public:
  explicit way_prices_t(const router_t& router)
      : width_(int64_t{100} * router.current.maxWidth),
        bend_((router.design.options.contour ? 2 : 20) * width_) {
    const layer_table_t& layers = router.design.layers;
    for (int layer = layers.first; layer <= layers.last; ++layer) {
      along_[0][static_cast<size_t>(layer)] = perUnit(router, {0, SAMPLE}, layer);
      along_[1][static_cast<size_t>(layer)] = perUnit(router, {SAMPLE, 0}, layer);
    }
  }

  int64_t bend() const { return bend_; }
  // Less than the corner that leads from a pin onto the grid.
  int64_t offGrid() const { return bend_ / 2; }
  int64_t crowdedPin() const { return 30 * width_; }
  int64_t along(int layer, bool horizontal) const { return along_[horizontal][static_cast<size_t>(layer)]; }
  int64_t move(point_t from, point_t to, int layer) const {
    return std::abs(int64_t{to.x} - from.x) * along(layer, true) +
           std::abs(int64_t{to.y} - from.y) * along(layer, false);
  }

 private:
  static constexpr coord_t SAMPLE = 10000;

  static int64_t perUnit(const router_t& router, point_t move, int layer) {
    const auto cost = distanceCost(router, {0, 0}, move, layer);
    return cost ? std::max<int64_t>(*cost / (SAMPLE / 100), 1) : 100;
  }

  int64_t width_, bend_;
  std::array<std::array<int64_t, 256>, 2> along_{};
};

}  // namespace kavit
