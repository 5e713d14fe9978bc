// The tracks of a net at some time. Items are replaced by their like, so places tell which are new since
// then.
#pragma once

#include <algorithm>
#include <set>
#include <tuple>

#include "router/passes/trials/net_checkpoint.h"

namespace kavit {

class known_tracks_t {
 public:
  explicit known_tracks_t(const net_checkpoint_t& net) {
    for (const net_checkpoint_t::track_t& track : net.tracks)
      places_.insert(placeOf(track.edge, track.width, track.layer));
  }

  bool has(const item_t& item) const {
    return isTrack(item.kind) &&
           places_.contains(placeOf(asTrack(item).edge, asTrack(item).width, item.layers.low));
  }

 private:
  using place_t = std::tuple<coord_t, coord_t, coord_t, coord_t, coord_t, int>;

  static place_t placeOf(const edge_t& edge, coord_t width, int layer) {
    const auto& [start, end, blg] = edge;
    const auto [first, last] = std::minmax({std::pair(start.x, start.y), std::pair(end.x, end.y)});
    return {first.first, first.second, last.first, last.second, width, layer};
  }

  std::set<place_t> places_;
};

}  // namespace kavit
