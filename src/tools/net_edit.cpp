/*
 * Sets up the guards around one net in a fixed order: the change is announced before anything is
 * held, and the helpers for wide ends and closed sides come last. As members they are destroyed in
 * reverse, so the deferred deletion outlasts them all.
 */
#include "tools/net_edit.h"

#include <algorithm>

#include "checks/short_cuts.h"
#include "design/connectivity/net_walk.h"
#include "design/items/board.h"
#include "design/items/routing_area.h"

namespace kavit {

net_edit_t::net_edit_t(design_t& design, net_t& net) : deferred_(design), nets_{&net} {
  tellNetChanging(design, net);
  // Unless some were held before, which tidying may have replaced.
  const auto isHeld = [](const item_t* item) { return item->fixState == fix_state_t::held; };
  if (std::ranges::none_of(itemsOf(net), isHeld))
    lent_.emplace(design, nets_, [](const item_t&) { return false; });
  for (item_t* item : itemsOf(net)) {
    held_.holdWireBondItem(design, *item);
    if (isRouting(item->kind) && !itemInRoutingArea(design, *item)) held_.hold(design, *item);
  }
  holdLooseJoints(design, net, held_);
  holdJoints(design, findLooseEnds(design, net), held_);
  wideEnds_.emplace(design, net);
  closed_.emplace(design, net);
}

}  // namespace kavit
