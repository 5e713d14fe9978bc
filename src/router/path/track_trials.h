// Tries tracks of the current net on one part of a layer. What stands there is looked up once for all of
// them.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct search_t;

struct track_trial_t {
  point_t from, to;
  int64_t crossing = 0;  // the price of all that it is in conflict with, as crossingPrice in way_prices.h
  // Waiting pins. A way that comes near a pin again takes more of its room, and so counts again.
  int crowdedPins = 0;
};

class track_trials_t {
 public:
  // The area that tracks will mostly stay in. Others are tried as well, after another look at the board.
  track_trials_t(search_t& search, int layer, const box_t& area);

  const track_trial_t& tryTrack(point_t from, point_t to);

 private:
  struct neighbour_t {
    item_t* item;
    box_t reach;  // a track that comes into it may be too close
  };
  void lookAround(const box_t& area);
  box_t roomToLeave(const box_t& pin, const std::vector<box_t>& ownPads) const;
  int64_t crossingPrice(point_t from, point_t to);

  search_t& search_;
  track_item_t track_;  // takes the shape of each one that is tried
  coord_t clearance_, pinReach_;
  box_t seen_;
  std::vector<neighbour_t> obstacles_, pins_;
  std::vector<neighbour_t> outside_;  // room beside the board, where no pins are joined
  std::vector<track_trial_t> tried_;
};

}  // namespace kavit
