#include "tools/net_edit.h"

#include "checks/short_cuts.h"
#include "design/connectivity/net_walk.h"
#include "design/items/board.h"
#include "design/items/routing_area.h"

namespace kavit {

net_edit_t::net_edit_t(design_t& design, net_t& net) : deferred_(design) {
  tellNetChanging(design, net);
  for (item_t* item : itemsOf(net)) {
    held_.holdWireBondItem(design, *item);
    const bool isRouting = isTrack(item->kind) || item->kind == item_kind_t::via;
    if (isRouting && !isFixedOrHeld(*item) && !itemInRoutingArea(design, *item)) held_.hold(design, *item);
  }
  for (const loose_joint_t& joint : findLooseJoints(design, net))
    for (item_t* item : {joint.track, joint.other})
      if ((isTrack(item->kind) || item->kind == item_kind_t::via) && !isFixedOrHeld(*item))
        held_.hold(design, *item);
  wideEnds_.emplace(design, net);
  closed_.emplace(design, net);
}

}  // namespace kavit
