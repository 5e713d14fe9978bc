// How a way gets from one exit of a corridor to the next: straight on, or around corners in the room between
// them.
#pragma once

#include <array>

#include "router/path/corridor.h"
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
  way_links_t(router_t& router, const way_prices_t& prices) : router_(router), prices_(prices) {}

  // No link from the station costs less, whatever stands in the way.
  int64_t leastPrice(const station_t& station, const exit_t& from, const exit_t& to) const;
  // The cheapest one that is clear on the board.
  way_link_t find(const station_t& station, const exit_t& from, const exit_t& to);

 private:
  std::vector<way_link_t> plainLinks(const station_t& station, const exit_t& from, const exit_t& to) const;
  std::vector<way_link_t> detours(const station_t& station, const exit_t& from, const exit_t& to) const;
  way_link_t cheapestClear(std::vector<way_link_t> links, const station_t& station, point_t from, point_t to);
  int64_t trackPrice(point_t from, point_t to, int layer);

  router_t& router_;
  const way_prices_t& prices_;
};

}  // namespace kavit
