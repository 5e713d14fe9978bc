// Keeps tracks of a net out of the sides through which its pads may not be entered, while it is routed or its
// routing is shortened.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;
struct search_t;

class closed_sides_t {
 public:
  // Of the net that is searched for, as the pass wants its pads to be left.
  explicit closed_sides_t(const search_t& search);
  closed_sides_t(design_t& design, const net_t& net) : closed_sides_t(design, net, pad_exit_t::turning) {}
  // Of the other pads of a pad's net that lie at least partly within the box.
  closed_sides_t(design_t& design, const pad_item_t& pad, const box_t& within);
  closed_sides_t(const closed_sides_t&) = delete;
  closed_sides_t& operator=(const closed_sides_t&) = delete;
  ~closed_sides_t();

  // The pad that an area keeps tracks out of; null for one that lies there anyway.
  item_t* padOf(const item_t& area) const;

 private:
  // Tracks that leave a pad may turn at its border, or only where they keep their distance from it. Layers
  // with a direction may close the sides across it as well.
  enum class pad_exit_t : uint8_t { turning, straight, alongLayers };

  closed_sides_t(design_t& design, const net_t& net, pad_exit_t exit, const search_t* search = nullptr);

  struct block_t {
    item_t *area, *pad;
  };

  void blockPad(item_t& pad);
  void blockSides(item_t& pad, const box_t& copper, double angle, int layer, int openSides);

  design_t& design_;
  const pad_exit_t exit_;
  const search_t* search_ = nullptr;  // knows how wide the net's tracks are to be
  std::vector<block_t> blocks_;
};

}  // namespace kavit
