// Tracks on wire-bond layers, and the items that a command holds in place while it runs.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

bool hasWireBondTrack(const design_t& design, const item_t& item);
bool trackLengthInRange(const design_t& design, const item_t& track);

// Items held for as long as it lasts; all are unfixed afterwards.
class held_items_t {
 public:
  held_items_t() = default;
  held_items_t(const held_items_t&) = delete;
  held_items_t& operator=(const held_items_t&) = delete;
  ~held_items_t() { release(); }
  void holdWireBondItem(const design_t& design, item_t& item);
  void release();

 private:
  std::vector<item_t*> items_;
};

}  // namespace kavit
