// Places that a net took from others which then found no way. They can be closed to it, so that it goes
// elsewhere.
#pragma once

#include <optional>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

struct taken_place_t {
  const net_t* net;
  item_kind_t closedTo;  // a no-via or no-track area
  layer_span_t layers;
  box_t box;
};

// Where an item lies in the way of another one; none when they hardly touch.
std::optional<taken_place_t> placeTaken(const item_t& by, const item_t& from);

class closed_places_t {
 public:
  closed_places_t(design_t& design, const net_t& net, const std::vector<taken_place_t>& places);
  closed_places_t(const closed_places_t&) = delete;
  closed_places_t& operator=(const closed_places_t&) = delete;
  ~closed_places_t();

 private:
  design_t& design_;
  std::vector<item_t*> areas_;
};

}  // namespace kavit
