// Tracks end at every pad, via and junction of their net that they pass.
#pragma once

#include <span>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

class track_cutter_t {
 public:
  explicit track_cutter_t(const design_t& design) : design_(design) {}  // cuts nothing
  track_cutter_t(const design_t& design, const net_t& net);

  std::vector<edge_t> pieces(const edge_t& edge, int layer) const;

 private:
  struct entry_t {
    point_t at;
    const item_t* item;
  };

  std::span<const entry_t> near(const box_t& box) const;
  std::vector<point_t> pointsPassed(const edge_t& edge, int layer) const;

  const design_t& design_;
  std::vector<entry_t> byX_, byY_;  // the point items from left to right and from bottom to top
};

}  // namespace kavit
