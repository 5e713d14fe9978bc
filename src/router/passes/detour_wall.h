// A wall across the straight way to a pin that gets its signal too early. Whoever goes round it takes the
// time that is missing, and comes to where there is room for loops: between the balls of a grid there is
// none.
#pragma once

#include <optional>

#include "router/passes/delay_tuning.h"
#include "runtime/point.h"

namespace kavit {

// `share`: how much of that time the way round it takes where nothing else stands.
box_t wallAcross(const early_signal_t& signal, double share, bool isUpright);

class detour_wall_t {
 public:
  detour_wall_t(design_t& design, const std::optional<box_t>& place);
  detour_wall_t(const detour_wall_t&) = delete;
  detour_wall_t& operator=(const detour_wall_t&) = delete;
  ~detour_wall_t();

 private:
  design_t& design_;
  item_t* wall_ = nullptr;
};

}  // namespace kavit
