// How a way gets from a station of a corridor to the next: straight on, or around corners in the room between
// them.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "router/path/corridor.h"
#include "router/path/track_trials.h"
#include "router/path/way_prices.h"

namespace kavit {

struct way_link_t {
  std::array<point_t, 3> corners;
  int cornerCount = 0;
  int64_t price = BLOCKED_WAY;
  bool crosses = false;  // routing of other nets
};

class way_links_t {
 public:
  way_links_t(search_t& search, const way_prices_t& prices, const station_t& station)
      : search_(search), prices_(prices), station_(station) {}

  // No link costs less, whatever stands in the way.
  int64_t leastPrice(const exit_t& from, const exit_t& to) const;
  // The cheapest one that is clear on the board.
  way_link_t find(const exit_t& from, const exit_t& to);

 private:
  void offer(point_t from, point_t to, std::initializer_list<point_t> corners);
  void offerPlain(const exit_t& from, const exit_t& to);
  void offerDetours(const exit_t& from, const exit_t& to);
  way_link_t cheapestClear(point_t from, point_t to);

  search_t& search_;
  const way_prices_t& prices_;
  const station_t& station_;
  std::vector<way_link_t> offered_;
  std::optional<track_trials_t> trials_;
};

}  // namespace kavit
