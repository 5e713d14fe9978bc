#include "undo/state_before.h"

#include <algorithm>
#include <numeric>

#include "design/connectivity/net_walk.h"
#include "design/file/description.h"
#include "design/records/component.h"
#include "geometry/edge.h"

namespace kavit {

state_before_t::looks_t state_before_t::looksOf(const item_t& item) {
  const bool isPad = isPadKind(item.kind);
  return {item.fixState,
          item.kind,
          item.layers.low,
          item.layers.high,
          isPad ? 0 : asTrack(item).width,
          isPad ? asPad(item).definition : nullptr,
          isPad ? asPad(item).angle : 0};
}

// What delta files hold of a net, but for the error marks, which follow from it.
state_before_t::copper_t state_before_t::copperOf(const net_t& net) {
  copper_t copper;
  const auto count = [&copper](const item_t& item, int bulge, point_t way, point_t place, int times) {
    const mark_t mark{looksOf(item), bulge, way.x, way.y, place.x, place.y};
    if ((copper[mark] += times) == 0) copper.erase(mark);
  };
  for (const item_t* item : itemsOf(net)) {
    if (isPadKind(item->kind)) count(*item, 0, {}, asPad(*item).position, 1);
    if (!isTrack(item->kind)) continue;
    edge_t edge = asTrack(*item).edge;
    if (std::tie(edge.end.x, edge.end.y) < std::tie(edge.start.x, edge.start.y)) edge = reverseEdge(edge);
    const point_t reach{edge.end.x - edge.start.x, edge.end.y - edge.start.y};
    const coord_t steps = edge.isLine() ? std::max(std::gcd(reach.x, reach.y), 1) : 1;
    const point_t way{reach.x / steps, reach.y / steps};
    count(*item, edge.blg, way, edge.start, 1);
    if (edge.isLine()) count(*item, edge.blg, way, edge.end, -1);
  }
  return copper;
}

state_before_t::placement_t state_before_t::placementOf(const component_t& component) {
  const rif_component_rec_t& record = *component.record;
  std::vector<bond_pad_t> bondPads;
  for (const rif_com_bond_pad_t& pad : record.bondPads)
    bondPads.emplace_back(pad.pin, pad.dx, pad.dy, pad.angle, pad.fixed);
  return {record.x, record.y, record.rotation, record.side, record.fixed, bondPads};
}

bool state_before_t::isStill() const {
  return std::ranges::all_of(nets_, [](const auto& net) { return copperOf(*net.first) == net.second; }) &&
         std::ranges::all_of(components_, [](const auto& component) {
           return placementOf(*component.first) == component.second;
         });
}

}  // namespace kavit
