/*
 * Finds pins that no track has reached yet and measures how near copper may come before it takes
 * the room they need. The reach around a point follows from the current net's track width,
 * clearance and largest via on the layer, and crowdedPins counts the waiting pins within it.
 */
#include "router/path/waiting_pins.h"

#include "design/connectivity/contacts.h"
#include "geometry/coordinate.h"
#include "router/search/search.h"

namespace kavit {

namespace {

constexpr int TRACKS_BETWEEN = 2;

}  // namespace

bool isWaitingPin(const item_t& item, const net_t* routed) {
  const net_t* net = item.net();
  // In a net with a pin order each pin waits for its turn.
  const bool isJoined = net == routed && (!net->ordered || item.group->state != group_state_t::idle);
  return item.kind == item_kind_t::pad && !isJoined && !net->connections.empty() &&
         onlyConnectionsAttached(item);
}

coord_t waitingPinReach(const search_t& search, coord_t size, int layer) {
  const coord_t spacing = itemLayerClearance(search.design, item_kind_t::x_track, search.current.net, layer);
  const coord_t track = search.current.fullWidth[static_cast<size_t>(layer)];
  // With tracks of 20 and a spacing of 10 this is 60. A via 80 wide needs 90 and wins, so copper
  // of size 100 reaches 50 + 10 + 90 = 150.
  coord_t room = TRACKS_BETWEEN * (track + spacing);
  if (const via_extents_t* vias = search.current.vias[static_cast<size_t>(layer)].get())
    room = std::max(room, vias->largest.ur.x - vias->largest.ll.x + spacing);
  return size / 2 + spacing + room;
}

int crowdedPins(const search_t& search, point_t at, coord_t size, int layer) {
  int count = 0;
  search.design.tree.visit(boxAround(at, waitingPinReach(search, size, layer)), spanOf(layer, layer),
                           [&](const item_part_t& part) {
                             count += part.displayUnit && isWaitingPin(*part.item, search.current.net);
                             // False keeps the visit going, so that it counts beyond the first
                             // pin.
                             return false;
                           });
  return count;
}

}  // namespace kavit
