// A fan-out that is being made: its via is chosen, its items are tried, and it is put between a pad and what
// remains to be routed. For fanning out, copying and turning alike.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "design/items/item.h"
#include "design/records/via_spans.h"

namespace kavit {

class footprint_options_t;

struct fanout_via_t {
  const pad_definition_t* definition = nullptr;
  via_choice_t choice;
  box_t extent;  // around its centre, on the layer of the fan-out
};
// Tells the user why there is none.
std::optional<fanout_via_t> viaPadExtent(const design_t& design, const footprint_options_t& options,
                                         const net_t& net, int layer);

// Of a pad stack's copper on a layer, its centre included.
box_t padstackExtent(const design_t& design, const pad_definition_t& definition, int side, float angle,
                     int layer);

// Whether a via of these items overlaps the pad.
bool hasViaOnPad(const std::vector<item_t*>& fanout, const pad_item_t& pad);

// Its items are not on the board, and end with it, unless it is inserted.
class new_fanout_t {
 public:
  // Tracks from the pad through the corners, and the via at the last one.
  new_fanout_t(design_t& design, pad_item_t& pad, int layer, std::span<const point_t> corners,
               const fanout_via_t& via);
  new_fanout_t(const new_fanout_t&) = delete;
  new_fanout_t& operator=(const new_fanout_t&) = delete;
  ~new_fanout_t();

  // It has a via, and errors are allowed or it is clear of other nets and of the closed sides of other pads.
  bool fits() const;
  // Whether it comes too close to copper of its net other than its pad and these items.
  bool touchesOwnNet(const std::vector<item_t*>& ignored = {}) const;
  const std::vector<item_t*>& items() const { return items_; }
  // These connections of the pad go on from the via, which is joined to a plane of the net that it touches.
  void insert(const std::vector<item_t*>& connections);
  // A via of the net that stands where its own would takes the place of that.
  void insertUpTo(pad_item_t& via);

 private:
  bool padHasRoom() const;
  void addSpiral(layer_span_t span, point_t from, point_t at);

  design_t& design_;
  pad_item_t& pad_;
  const int layer_;
  std::vector<item_t*> items_;
};

}  // namespace kavit
