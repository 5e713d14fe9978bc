// Keeps tracks out of the sides through which a pad may not be entered, while its net is routed.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct router_t;

class pad_blocks_t {
 public:
  explicit pad_blocks_t(router_t& router);  // around the pads of the current net
  pad_blocks_t(const pad_blocks_t&) = delete;
  pad_blocks_t& operator=(const pad_blocks_t&) = delete;
  ~pad_blocks_t();

 private:
  void blockPad(const item_t& pad);
  void blockSides(const item_part_t& part, int layer, int openSides);

  router_t& router_;
  std::vector<item_t*> blocks_;
};

}  // namespace kavit
