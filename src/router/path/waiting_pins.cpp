#include "router/path/waiting_pins.h"

#include <algorithm>
#include <vector>

#include "design/items/contacts.h"
#include "geometry/coordinate.h"
#include "router/router.h"
#include "router/search/rectangles.h"

namespace kavit {

namespace {

constexpr int TRACKS_BETWEEN = 2;

bool isWaiting(const item_t& item, const net_t* routed) {
  const net_t* net = item.net();
  return item.kind == item_kind_t::pad && net != routed && !net->connections.empty() &&
         onlyConnectionsAttached(item);
}

}  // namespace

int crowdedPins(const router_t& router, point_t from, point_t to, coord_t size, int layer) {
  const net_t* net = router.current.net;
  const coord_t spacing = itemLayerClearance(router.design, item_kind_t::x_track, net, layer);
  const coord_t track = router.current.fullWidth[static_cast<size_t>(layer)];
  const coord_t reach = size / 2 + spacing + TRACKS_BETWEEN * (track + spacing);
  std::vector<const item_t*> crowded;
  router.design.tree.visit(grownBox(boxOfTwoPoints(from, to), reach), spanOf(layer, layer),
                           [&](const item_part_t& part) {
                             const item_t* item = part.item;
                             if (isWaiting(*item, net) && std::ranges::find(crowded, item) == crowded.end())
                               crowded.push_back(item);
                             return false;
                           });
  return static_cast<int>(crowded.size());
}

}  // namespace kavit
