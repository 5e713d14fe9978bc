/*
 * Reduces nets and components to plain values and later computes them again to tell whether
 * anything really changed. Copper becomes a set of marks, so the order of tracks, their direction,
 * their cuts and duplicates drop out of the comparison. The remembered pointers are followed again
 * then, so the nets and components must still exist.
 */
#include "undo/state_before.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "design/connectivity/net_walk.h"
#include "design/file/description.h"
#include "design/records/component.h"
#include "design/records/net.h"
#include "geometry/coordinate.h"
#include "geometry/edge.h"

namespace kavit {

state_before_t::looks_t state_before_t::looksOf(const item_t& item) const {
  const bool isPad = isPadKind(item.kind);
  return {withFixStates_ ? item.fixState : fix_state_t::unfixed,
          item.kind,
          item.layers.low,
          item.layers.high,
          isPad ? 0 : asTrack(item).width,
          isPad ? asPad(item).definition : nullptr,
          isPad ? asPad(item).angle : 0};
}

// What delta files hold of a net, but for the error marks, which follow from it.
state_before_t::copper_t state_before_t::copperOf(const net_t& net) const {
  copper_t copper;
  std::map<mark_t, int> changes;  // how many straight tracks begin there, less those that end
  for (const item_t* item : itemsOf(net)) {
    if (isPadKind(item->kind))
      copper.emplace(looksOf(*item), 0, 0, 0, 0, asPad(*item).position.x, asPad(*item).position.y);
    if (!isTrack(item->kind)) continue;
    edge_t edge = asTrack(*item).edge;
    // Both directions of a track must give the same marks, so the end that is smaller by x, then
    // by y, becomes the start.
    if (std::tie(edge.end.x, edge.end.y) < std::tie(edge.start.x, edge.start.y)) edge = reverseEdge(edge);
    point_t way = pointDelta(edge.start, edge.end);
    // A way of (6, 4) becomes (3, 2), so straight pieces of different length share their
    // direction.
    if (const coord_t steps = std::gcd(way.x, way.y); edge.isLine() && steps > 0)
      way = {way.x / steps, way.y / steps};
    const auto markAt = [&](point_t place) {
      // This product is the same for all points on one line; with the way (1, 0) it is simply y.
      const int64_t line = int64_t{way.x} * place.y - int64_t{way.y} * place.x;
      return mark_t(looksOf(*item), edge.blg, way.x, way.y, line, place.x, place.y);
    };
    if (edge.isLine()) {
      ++changes[markAt(edge.start)];
      --changes[markAt(edge.end)];
    } else {
      // A curve keeps its full way, which fixes its far end, so one mark is enough.
      copper.insert(markAt(edge.start));
    }
  }
  int tracks = 0;
  for (const auto& [mark, change] : changes) {
    const int before = std::exchange(tracks, tracks + change);
    // Marks sort by looks and line, then along the line, so the sum counts the tracks that cover a
    // place. Tracks from 0 to 10 and 5 to 15 change it by +1, +1, -1, -1, and marks stay at 0 and
    // 15, as for one track from 0 to 15.
    if ((before > 0) != (tracks > 0)) copper.insert(mark);
  }
  return copper;
}

state_before_t::net_state_t state_before_t::stateOf(const net_t& net) const {
  return {copperOf(net), net.connections.size()};
}

state_before_t::placement_t state_before_t::placementOf(const component_t& component) {
  const rif_component_rec_t& record = *component.record;
  std::vector<bond_pad_t> bondPads;
  for (const rif_com_bond_pad_t& pad : record.bondPads)
    bondPads.emplace_back(pad.pin, pad.dx, pad.dy, pad.angle, pad.fixed);
  return {record.x, record.y, record.rotation, record.side, record.fixed, bondPads};
}

bool state_before_t::isStill() const {
  return std::ranges::all_of(nets_, [this](const auto& net) { return stateOf(*net.first) == net.second; }) &&
         std::ranges::all_of(components_, [](const auto& component) {
           return placementOf(*component.first) == component.second;
         });
}

std::vector<const net_t*> state_before_t::netsThatAreStill() const {
  std::vector<const net_t*> still;
  for (const auto& [net, state] : nets_)
    if (stateOf(*net) == state) still.push_back(net);
  return still;
}

}  // namespace kavit
