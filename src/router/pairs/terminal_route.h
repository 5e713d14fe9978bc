// The way of a net from one terminal of its pair to the other, as it lies on the board.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

struct terminal_route_t {
  std::vector<item_t*> items;  // from the first terminal on, with the pins that the way passes
  bool isComplete = false;     // nothing is open on the way

  // The net hangs from the first terminal afterwards.
  terminal_route_t(design_t& design, item_t& first, item_t& second);

  double length() const;
  int vias() const;
  bool isClear(design_t& design) const;
  bool mayChange() const;
  // Of the tracks, what has the other way beside it: on the same layer, at twice the distance of the rules at
  // most.
  double lengthBeside(const design_t& design, const terminal_route_t& other) const;
  // It stays as if it had been there before the run.
  void fix() const;
};

}  // namespace kavit
