// Keeps tracks of a net out of the sides through which its pads may not be entered, while it is routed or its
// routing is shortened.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

class closed_sides_t {
 public:
  // alongLayersOnly: layers with a direction close the sides across it as well.
  closed_sides_t(design_t& design, const net_t& net, bool alongLayersOnly = false);
  closed_sides_t(const closed_sides_t&) = delete;
  closed_sides_t& operator=(const closed_sides_t&) = delete;
  ~closed_sides_t();

 private:
  void blockPad(const item_t& pad, bool alongLayersOnly);
  void blockSides(const item_t& pad, const box_t& copper, double angle, int layer, int openSides);

  design_t& design_;
  std::vector<item_t*> blocks_;
};

}  // namespace kavit
