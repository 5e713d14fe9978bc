// The free space that a search led through, as one corridor from the target to the source: rooms, and the
// places on the grid where a way can pass from one to the next.
#pragma once

#include <optional>
#include <vector>

#include "router/path/node_chain.h"

namespace kavit {

enum class heading_t : uint8_t { horizontal, vertical, any };

struct exit_t {
  point_t at;
  heading_t heading = heading_t::any;  // how a way runs there
  int64_t price = 0;                   // as passage prices in way_through_corridor.h
};

// Where the way passes from one room to the next.
struct station_t {
  // The first and the last station are what the way joins: it may end anywhere in this box. No exits there.
  std::optional<box_t> joint;
  std::vector<exit_t> exits;
  bool isVia = false;

  // From here to the next station, nearer to the source.
  layer_t layer = 0;
  box_t room;
  bool straight = false;  // a track at an angle, without a turn
};

using corridor_t = std::vector<station_t>;  // target first

corridor_t makeCorridor(const search_t& search, const std::vector<chain_node_t>& chain);

}  // namespace kavit
