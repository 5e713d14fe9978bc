// What a running tool wants shown on top of the board. Plain data: the editor draws it, and skips the handles
// of items that are gone.
#pragma once

#include <optional>
#include <vector>

#include "design/items/item_store.h"

namespace kavit {

// Where a way may still go and meet its delay rules: between two frames around a box.
struct delay_frame_t {
  box_t box;
  coord_t inner = 0, outer = 0;  // distances of the frames from the box
};

// The end of a route touches copper of its net.
struct guide_mark_t {
  point_t at;
  bool onSameLayer = false;
};

struct item_with_clearance_t {
  item_handle_t item;
  coord_t clearance = 0;  // it is drawn grown by this
};

struct overlay_t {
  std::vector<item_handle_t> floating;  // off the board meanwhile, like a component that is dragged
  item_handle_t rubberConnection;       // the connection that is being routed
  std::optional<guide_mark_t> guide;
  std::vector<item_with_clearance_t> clearances;
  item_handle_t delayItem;     // what the delay panel and its frames are about
  bool followsCursor = false;  // the last step only followed the cursor, without a click
};

}  // namespace kavit
