// The tracks of a net at some time. Items are replaced by their like, so places tell which are new since
// then.
#pragma once

#include <algorithm>
#include <set>
#include <tuple>

#include "design/connectivity/net_walk.h"

namespace kavit {

class known_tracks_t {
 public:
  explicit known_tracks_t(const net_t& net) {
    for (const item_t* item : itemsOf(net))
      if (isTrack(item->kind)) places_.insert(placeOf(asTrack(*item)));
  }

  bool has(const item_t& item) const {
    return isTrack(item.kind) && places_.contains(placeOf(asTrack(item)));
  }

 private:
  using place_t = std::tuple<coord_t, coord_t, coord_t, coord_t, coord_t, int>;

  static place_t placeOf(const track_item_t& track) {
    const auto& [start, end, blg] = track.edge;
    const auto [first, last] = std::minmax({std::pair(start.x, start.y), std::pair(end.x, end.y)});
    return {first.first, first.second, last.first, last.second, track.width, track.layers.low};
  }

  std::set<place_t> places_;
};

}  // namespace kavit
