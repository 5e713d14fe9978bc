#include "router/path/waiting_pins.h"

#include "design/connectivity/contacts.h"
#include "router/router.h"
#include "router/search/regions/rectangles.h"

namespace kavit {

namespace {

constexpr int TRACKS_BETWEEN = 2;

}  // namespace

bool isWaitingPin(const item_t& item, const net_t* routed) {
  const net_t* net = item.net();
  return item.kind == item_kind_t::pad && net != routed && !net->connections.empty() &&
         onlyConnectionsAttached(item);
}

coord_t waitingPinReach(const router_t& router, coord_t size, int layer) {
  const coord_t spacing = itemLayerClearance(router.design, item_kind_t::x_track, router.current.net, layer);
  const coord_t track = router.current.fullWidth[static_cast<size_t>(layer)];
  return size / 2 + spacing + TRACKS_BETWEEN * (track + spacing);
}

int crowdedPins(const router_t& router, point_t at, coord_t size, int layer) {
  int count = 0;
  router.design.tree.visit(boxAround(at, waitingPinReach(router, size, layer)), spanOf(layer, layer),
                           [&](const item_part_t& part) {
                             count += part.displayUnit && isWaitingPin(*part.item, router.current.net);
                             return false;
                           });
  return count;
}

}  // namespace kavit
