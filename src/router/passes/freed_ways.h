// Smoothing holds tracks that somebody has made wide, and what stands at their ends, for the ways that lead
// over them. While loose ends are dropped, those of a finished net are free: its ways may have moved past
// them.
#pragma once

#include <unordered_set>
#include <vector>

#include "design/items/item_store.h"

namespace kavit {

struct design_t;
struct net_t;

class freed_ways_t {
 public:
  freed_ways_t(design_t& design, const net_t& net, const std::unordered_set<const item_t*>& joined);
  freed_ways_t(const freed_ways_t&) = delete;
  freed_ways_t& operator=(const freed_ways_t&) = delete;
  ~freed_ways_t();

 private:
  design_t& design_;
  std::vector<item_handle_t> items_;
};

}  // namespace kavit
