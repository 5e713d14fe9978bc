// Routes a bus: from each selected pad or via a route runs beside that of its neighbour, outwards from one
// selected track on both of its sides.
#pragma once

#include <cstddef>
#include <vector>

namespace kavit {

struct net_t;
struct router_t;

struct bus_result_t {
  bool hasStart = true;   // the pad or via at the end of the selected track is selected, too
  size_t notLaid = 0;     // nets for which there was no room
  size_t unfinished = 0;  // those whose route ends beside the guide's end, away from its own pads
};
bus_result_t routeBusOfNets(router_t& router, const std::vector<net_t*>& nets);

}  // namespace kavit
