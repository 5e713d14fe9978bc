// A track that can move sideways between what it is joined to: where its ends go, and how far they can.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// The direction across horizontal, vertical or diagonal tracks, to the right of their own. Levels count along
// it; for diagonals there are more of them than units of distance.
struct slide_axis_t {
  int x = 0, y = 0;
  int64_t level(point_t p) const { return int64_t{p.x} * x + int64_t{p.y} * y; }
  int64_t along(point_t p) const { return int64_t{p.y} * x - int64_t{p.x} * y; }
  int64_t levelsIn(coord_t distance) const;  // rounded up
  bool isDiagonal() const { return x != 0 && y != 0; }
  friend bool operator==(slide_axis_t, slide_axis_t) = default;
};
std::optional<slide_axis_t> slideAxis(const item_t& track);  // none for tracks at odd angles and arcs

struct slide_place_t {
  int64_t by = 0;               // levels from where the track is
  std::array<point_t, 2> ends;  // at its start contact and at its end contact
};

class sliding_track_t {
 public:
  // None when the track or one that it is joined to is fixed, or ends in the open, or the next one goes
  // straight on.
  static std::optional<sliding_track_t> of(item_t& track);

  const slide_axis_t& axis() const { return axis_; }
  int64_t level() const { return axis_.level(ends_[0].joint); }
  // The smallest step that keeps all ends on the grid.
  int64_t step(coord_t grid) const;
  // As far as the tracks at the ends allow. None when they leave it no way at all.
  std::optional<slide_place_t> placeAt(int64_t by) const;
  // The track and those at its ends as they would lie there; not on the board.
  std::vector<track_item_t> trialsAt(design_t& design, const slide_place_t& place) const;
  // What the track is afterwards; null when nothing is left of it.
  item_t* moveTo(design_t& design, const slide_place_t& place) const;

 private:
  struct end_t {
    item_t* contact = nullptr;
    point_t joint, farEnd;  // of the track that goes on there; at the joint when there is none
    bool isLeg() const { return farEnd != joint; }
  };
  item_t* track_ = nullptr;
  slide_axis_t axis_;
  std::array<end_t, 2> ends_;
};

}  // namespace kavit
