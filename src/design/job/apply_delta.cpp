/*
 * Replaces the routing of the nets that a delta names and moves its components, in one pass:
 * listeners hear of the change, components are placed, old routing is stripped, new items are
 * created, and connectivity is built from them. Loading a file wraps this in reading, ending the
 * step and a warning about nets that no longer meet their pins. The modified flags of nets and
 * components are asked and cleared here as well.
 */
#include "design/job/apply_delta.h"

#include <algorithm>
#include <tuple>
#include <unordered_set>

#include "design/connectivity/build_connectivity.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/strip_routing.h"
#include "design/items/board.h"
#include "design/items/wire_bonds.h"
#include "design/records/component_move.h"
#include "design/records/load_design.h"
#include "design/records/pad_shapes.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"
#include "runtime/text/formatted.h"

namespace kavit {

namespace {

// In the order of the delta, each one once.
std::vector<net_t*> netsOf(const design_t& design, const rif_design_t& delta) {
  std::vector<net_t*> nets;
  std::unordered_set<const net_t*> known;
  for (const rif_net_rec_t& record : delta.nets)
    if (net_t* net = findNet(design, record.name); known.insert(net).second) nets.push_back(net);
  return nets;
}

// A short record says where the component is, not what it is: part, pins and mostly the alternate stay.
void placeComponent(design_t& design, const rif_component_rec_t& placed) {
  component_t& component = *findComponent(design, placed.name);
  // Has to come before the record is written, while it still holds the old place.
  tellComponentChanging(design, component);
  rif_component_rec_t& record = *component.record;
  // Copies the values that decide where the pads lie. The fixed flag is left out, so a change of
  // that flag alone does not place the component anew.
  const auto place = [&record] {
    return std::tuple(record.alternate, record.x, record.y, record.rotation, record.side, record.bondPads);
  };
  const auto before = place();
  // A named alternate wins. Otherwise a change of side looks one up, and this must happen before
  // record.side is overwritten below, or the two sides would always compare equal.
  if (!placed.alternate.empty())
    record.alternate = placed.alternate;
  else if (placed.side != record.side)
    record.alternate = alternateOnSide(design, component, placed.side);
  record.x = placed.x;
  record.y = placed.y;
  record.rotation = placed.rotation;
  record.side = placed.side;
  record.fixed = placed.fixed;
  record.bondPads = placed.bondPads;
  if (place() != before) applyComponentSide(design, component);  // else its tracks stay as they are
}

bool isPin(item_kind_t kind) {
  return kind == item_kind_t::pad || kind == item_kind_t::bond_pad;
}

// Whether the net has tracks and pins, and all of the tracks lie apart from the pins.
bool missesItsPins(const net_t& net) {
  const auto has = [](const std::vector<item_t*>& items, auto isWanted) {
    return std::ranges::any_of(items, [&](const item_t* item) { return isWanted(item->kind); });
  };
  const std::vector<item_t*> all = itemsOf(net);
  // A net without tracks or without pins has nothing that could miss.
  if (!has(all, isTrack) || !has(all, isPin)) return false;
  // One group that joins a track to a pin is enough to clear the net. Two groups, one with only
  // tracks and one with only pins, leave it reported.
  for (const group_t* group = net.groups; group; group = group->next)
    if (const std::vector<item_t*> items = itemsOf(*group); has(items, isTrack) && has(items, isPin))
      return false;
  return true;
}

bool hasWireInTheAir(const design_t& design, const net_t& net) {
  return std::ranges::any_of(itemsOf(net), [&](item_t* item) {
    // Both ends must arrive at a pin; a bond wire from a pad to a via counts as in the air.
    return isWireBond(design, *item) &&
           !(isPin(followTrack(*item, AT_START)->kind) && isPin(followTrack(*item, AT_END)->kind));
  });
}

// A delta knows its design only by names, which another one may have, too, and not what has moved since.
void tellOfMissedPins(const design_t& design, const rif_design_t& delta) {
  std::vector<net_t*> nets = netsOf(design, delta);
  std::erase_if(nets, [&](const net_t* net) {
    return net->isUnassigned() || !(missesItsPins(*net) || hasWireInTheAir(design, *net));
  });
  if (nets.empty()) return;
  // With three such nets the text names the first one and adds " and of 2 more".
  const std::string others = nets.size() > 1 ? formatted(" and of %zu more", nets.size() - 1) : "";
  userInterface().showMessage(
      message_kind_t::warning, 0,
      "The new routing of net " + nets.front()->name() + others +
          " misses pins.\nIf the delta is of another design, or a component has moved "
          "since, Undo takes it back.");
}

}  // namespace

void applyDelta(design_t& design, const rif_design_t& delta, delta_source_t source) {
  const std::vector<net_t*> nets = netsOf(design, delta);
  // All nets are told before the first component moves, because placing a component can already
  // change tracks, and undo needs the nets as they were before that.
  for (net_t* net : nets) tellNetChanging(design, *net);

  const redraw_pause_t pause;
  for (const rif_component_rec_t& component : delta.components) placeComponent(design, component);

  const deferred_delete_t deferred(design);
  // Old routing goes before the new items are made, so that the new ones are not created on top of
  // it.
  for (net_t* net : nets) stripNetRouting(design, *net);
  // What undo restores was there before: nothing of it is checked.
  const bool isNew = source == delta_source_t::user;
  // Checking is only ever switched off here, never on: a user who works without it does not get it
  // for a delta. The old setting returns at the end of the scope.
  const scoped_value_t checked(design.options.onlineDrc, isNew && design.options.onlineDrc);
  createViaItems(design, delta.vias);
  createBondPadItems(design, delta.bondPads);
  createRouteItems(design, delta.routes, isNew);
  // Groups come from the items, so this waits until the vias, bond pads and routes of all nets
  // exist. The unassigned net gets no groups, and its listeners are not called.
  for (net_t* net : nets) {
    if (net->isUnassigned()) continue;
    buildNetGroups(design, *net);
    syncNetLayerParts(design, *net);
    for (design_events_t* listener : design.listeners) listener->netLoaded(*net);
  }
}

bool loadDeltaFile(design_t& design, const std::string& path) {
  // The file is read completely before the design is touched, which is why a bad one changes
  // nothing.
  const std::optional<rif_design_t> delta = readDeltaFile(design, path);
  if (!delta) return false;
  applyDelta(design, *delta, delta_source_t::user);
  // The step is closed before the warning appears, since its text offers Undo.
  tellStepEnded(design);
  tellOfMissedPins(design, *delta);
  return true;
}

bool anyNetOrComponentModified(const design_t& design) {
  const auto isModified = [](const auto& record) { return record && record->modified; };
  // The unassigned net is kept apart from the other nets and may be null, so it is asked
  // separately.
  return std::ranges::any_of(design.nets, isModified) || isModified(design.unassignedNet) ||
         std::ranges::any_of(design.components, isModified);
}

void clearModified(design_t& design) {
  for (const auto& net : design.nets) net->modified = false;
  for (const auto& component : design.components) component->modified = false;
  if (design.unassignedNet) design.unassignedNet->modified = false;
}

}  // namespace kavit
