/*
 * Gives each selected connection that stays open the first reason that applies to it, on top of
 * the count of hidden connections. hasPadsShutBy puts the same question about angles to the items
 * of all nets, selected or not.
 */
#include "tools/why_open.h"

#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/interaction/selection.h"
#include "design/items/routing_area.h"
#include "router/search/crossing_prices.h"
#include "tools/hidden_items.h"

namespace kavit {

bool hasPadsShutBy(const design_t& design, int angle) {
  return std::ranges::any_of(design.nets, [angle](const auto& net) {
    return std::ranges::any_of(itemsOf(*net),
                               [angle](const item_t* item) { return angleShutsPad(*item, angle); });
  });
}

left_over_t whyOpen(const design_t& design) {
  // A connection's end may be null, which counts as not shut.
  const auto isShut = [&](const item_t* end) { return end && angleShutsPad(*end, design.options.angle); };
  left_over_t left = hiddenItems(design, hidden_t::connections);
  for (const net_t* net : selectedNets(design))
    for (const item_t* connection : net->connections) {
      // A selected net can still have connections that are not selected.
      if (!connection->selected) continue;
      // The order decides: a connection of a fixed net that also leads outside counts once, as
      // inFixedNet.
      if (net->fixState == net_fix_t::fixed)
        left.add(why_left_t::inFixedNet);
      else if (leadsOutside(design, *connection))
        left.add(why_left_t::leadsOutside);
      else if (isShut(connection->start.first()) || isShut(connection->end.first()))
        left.add(why_left_t::anglesAreSet);
    }
  return left;
}

}  // namespace kavit
