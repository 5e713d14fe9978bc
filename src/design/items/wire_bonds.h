// Tracks on wire-bond layers, and the items that a command holds in place while it runs.
#pragma once

#include <vector>

#include "design/items/item.h"
#include "design/items/item_store.h"

namespace kavit {

struct design_t;

bool isWireBond(const design_t& design, const item_t& item);  // a track on a wire-bond layer
bool hasWireBondTrack(const design_t& design, const item_t& item);
// Whether the track is as long as the design allows for wire bonds.
bool trackLengthInRange(const design_t& design, const item_t& track);

// Items held for as long as it lasts. Those that still exist are pre-routes or unfixed afterwards, as they
// were. Undo keeps their nets as they were before.
class held_items_t {
 public:
  held_items_t() = default;
  held_items_t(const held_items_t&) = delete;
  held_items_t& operator=(const held_items_t&) = delete;
  ~held_items_t() { release(); }
  // Each holds what is not fixed or held anyway; the first one a wire bond, and the pad, via or junction at
  // its end.
  void holdWireBondItem(design_t& design, item_t& item);
  void hold(design_t& design, item_t& item);
  void release();

 private:
  design_t* design_ = nullptr;
  struct held_item_t {
    item_handle_t item;
    fix_state_t afterwards;
  };
  std::vector<held_item_t> items_;
};

}  // namespace kavit
