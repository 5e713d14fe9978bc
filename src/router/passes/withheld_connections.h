// Of a partly selected net the router joins only what the selected connections lead to, and smoothing no more
// than was joined. Connections are made anew whenever routing is ripped up or put back, so it is not enough
// to hold the others once.
#pragma once

#include <map>
#include <tuple>
#include <unordered_map>

#include "design/items/item.h"

namespace kavit {

struct design_t;

class withheld_connections_t {
 public:
  // Before a run: notes which copper of the net may be joined, unless that is all of it.
  void note(const net_t& net, bool mayJoinSelected);
  // Before the net is routed: open connections lead to all that may be joined, and the others are held.
  void apply(design_t& design, net_t& net) const;

 private:
  // An island is what copper and selected connections join. Items are known by their place, which outlasts
  // them.
  using place_t = std::tuple<coord_t, coord_t, coord_t, coord_t, int>;
  using islands_t = std::map<place_t, int>;

  static place_t placeOf(const item_t& item);

  std::unordered_map<const net_t*, islands_t> islands_;
};

}  // namespace kavit
