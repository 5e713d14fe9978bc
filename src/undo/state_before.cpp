#include "undo/state_before.h"

#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "design/file/description.h"
#include "design/records/component.h"
#include "geometry/edge.h"

namespace kavit {

// What delta files hold of a net, but for the error marks, which follow from it.
std::vector<state_before_t::copper_t> state_before_t::copperOf(const net_t& net) {
  std::vector<copper_t> copper;
  const auto add = [&copper](const item_t& item, const edge_t& edge, coord_t width,
                             const pad_definition_t* definition, float angle) {
    copper.emplace_back(item.fixState, item.kind, item.layers.low, item.layers.high, edge.start.x,
                        edge.start.y, edge.end.x, edge.end.y, edge.blg, width, definition, angle);
  };
  for (const item_t* item : itemsOf(net)) {
    if (isTrack(item->kind)) {
      const edge_t& edge = asTrack(*item).edge;
      const bool isReversed = std::tie(edge.end.x, edge.end.y) < std::tie(edge.start.x, edge.start.y);
      add(*item, isReversed ? reverseEdge(edge) : edge, asTrack(*item).width, nullptr, 0);
    } else if (isPadKind(item->kind)) {
      const pad_item_t& pad = asPad(*item);
      add(*item, {pad.position, pad.position}, 0, pad.definition, pad.angle);
    }
  }
  std::ranges::sort(copper);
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
