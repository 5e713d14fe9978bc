/*
 * Steps from contact to contact to find the copper that leads from a pad to its via. fanoutOf
 * picks the first routing item at the pad and chainToVia follows it from there. The layer
 * functions give 0 for no usable layer, which whyBarred turns into a reason. The two offset
 * functions undo each other, so that stored corners fit the component however it is placed.
 */
#include "tools/fanout/fanout_chain.h"

#include <algorithm>

#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/items/wire_bonds.h"
#include "design/records/component_pads.h"
#include "geometry/placement_rotation.h"

namespace kavit {

namespace {

template <class Condition>
item_t* firstContact(const item_t& item, Condition condition) {
  item_t* found = nullptr;
  forEachContact(item, [&](item_t& other, contact_side_t) {
    if (condition(other)) found = &other;
    return found != nullptr;
  });
  return found;
}

bool beginsFanout(const design_t& design, const item_t& item) {
  return isRouting(item.kind) && !isWireBond(design, item);
}

}  // namespace

bool padHasFanout(const design_t& design, const item_t& pad) {
  return firstContact(pad, [&](const item_t& other) { return beginsFanout(design, other); });
}

bool padHasFanoutOnLayer(const design_t& design, const item_t& pad, int layer) {
  return firstContact(pad, [&](const item_t& other) {
    return beginsFanout(design, other) && (!isTrack(other.kind) || other.layers.low == layer);
  });
}

namespace {

// Wires leave a bond pad on its other layer.
int onlyOrCurrentLayer(const layer_table_t& layers, const item_t& pad) {
  if (pad.layers.low == pad.layers.high) return layers[pad.layers.low].present ? pad.layers.low : 0;
  // For a pad on layers 1 to 4 with just 2 in use, the answer is 2. With 2 and 3 in use the
  // current layer decides: 3 gives 3, but 6 lies outside the pad and gives 0.
  std::vector<int> routed;
  for (int layer = pad.layers.low; layer <= pad.layers.high; ++layer)
    if (layers[layer].hasUse() && !layers[layer].isBond()) routed.push_back(layer);
  if (routed.size() == 1) return routed.front();
  return pad.layers.contains(layers.current()) ? layers.current() : 0;
}

}  // namespace

int padRoutingLayer(const design_t& design, const item_t& pad) {
  const int layer = onlyOrCurrentLayer(design.layers, pad);
  return layer != 0 && itemPresentOnLayer(design, pad, layer) ? layer : 0;
}

std::optional<why_left_t> whyBarred(const design_t& design, item_t& pad, int layer) {
  if (layer == 0) return why_left_t::otherLayer;
  return itemWithinArea(design, pad) ? std::nullopt : std::optional(why_left_t::outsideArea);
}

item_t* connectionAt(const item_t& pad) {
  return firstContact(pad, [](const item_t& other) { return other.kind == item_kind_t::connection; });
}

fanout_chain_t chainToVia(const item_t& from, item_t& first) {
  fanout_chain_t chain;
  point_t at = referencePoint(from);
  const auto leadsOn = [&](const item_t& other) {
    // Leaving out items already in the chain keeps a ring of tracks from being walked for ever.
    return &other != &from && other.kind != item_kind_t::connection && !isArea(other.kind) &&
           std::ranges::count(chain.items, &other) == 0;
  };
  // `at` has to be the end where the walk enters a track, as the opposite end is found from it.
  // Pad, two tracks and a via give three items and two corners; a via right on the pad gives one
  // item and no corner.
  for (item_t* item = &first; item; item = firstContact(*item, leadsOn)) {
    chain.items.push_back(item);
    if (item->kind == item_kind_t::via) return chain;
    if (isPadKind(item->kind)) break;
    if (isTrack(item->kind))
      chain.corners.push_back(at = otherEndPoint(*item, at));
    else
      chain.hasJunction = true;
  }
  // A dead end or another pad came before any via, so the part walked so far is dropped.
  return {};
}

fanout_chain_t fanoutOf(const design_t& design, const item_t& pad) {
  item_t* first = firstContact(pad, [&](const item_t& other) { return beginsFanout(design, other); });
  return first ? chainToVia(pad, *first) : fanout_chain_t{};
}

int footprintPinNumber(const pad_item_t& pad) {
  // With 16 pins, the first pad is 1 and the first bond pad is 0 + 1 + 16 = 17.
  return pad.pin + 1 + (pad.kind == item_kind_t::bond_pad ? static_cast<int>(pad.component->pins.size()) : 0);
}

const std::string& symbolNameOf(const component_t& component) {
  return component.record->part.target->package.target->symbol.name;
}

point_t footOffsetToBoard(const component_t& component, point_t offset) {
  return transformPoint(offset, {}, component.record->rotation, componentMirrored(component));
}

point_t boardOffsetToFoot(const component_t& component, point_t offset) {
  // The mirror is undone before the rotation; after a quarter turn, the other order would give the
  // opposite point.
  if (componentMirrored(component)) offset.x = -offset.x;
  return rotatePoint(offset, {}, -component.record->rotation);
}

}  // namespace kavit
