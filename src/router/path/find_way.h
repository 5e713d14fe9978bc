// The best way through a corridor: few corners, short, and clear of everything that it may not cross.
#pragma once

#include <vector>

#include "router/path/corridor.h"
#include "router/path/path_record.h"

namespace kavit {

struct found_way_t {
  std::vector<path_point_t> points;  // target first; none when something stands in every way
  bool crosses = false;              // routing that can be pushed aside or ripped up
  size_t blockedAt = 0;              // without points: the first station that cannot be reached
};

found_way_t findWay(search_t& search, const corridor_t& corridor);

}  // namespace kavit
