/*
 * Makes new fan-outs out of existing ones, either at another pad or in place of the old one. Both
 * commands collect the selected pads that have a fan-out, take its corners from fanoutOf, move
 * them, and try the result as a new_fanout_t. The board's copper is changed only after those
 * checks have passed, by insert or replaceFanout. A pad that fails a check adds its reason to the
 * result, and the loop goes on with the next one.
 */
#include "tools/fanout/fanout_edit.h"

#include <algorithm>
#include <cmath>

#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/unroute.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/items/wire_bonds.h"
#include "design/measuring/separation.h"
#include "design/records/component_pads.h"
#include "design/settings/locked_redraw.h"
#include "geometry/coordinate.h"
#include "geometry/placement_rotation.h"
#include "tools/fanout/fanout_chain.h"
#include "tools/fanout/new_fanout.h"

namespace kavit {

namespace {

// Pads of unassigned nets and pads without a component are passed over, and the functions below
// rely on that when they use the component. The pads come in the order of the nets, not of the
// pins.
std::vector<pad_item_t*> selectedPadsWithFanout(design_t& design) {
  std::vector<pad_item_t*> pads;
  for (net_t* net : selectedNets(design)) {
    if (net->isUnassigned()) continue;
    rerootNetAtTerminal(design, *net);
    for (item_t* item : itemsOf(*net))
      if (item->selected && isPadKind(item->kind) && asPad(*item).component && padHasFanout(design, *item))
        pads.push_back(&asPad(*item));
  }
  return pads;
}

// --- Copying ---

// The pads or the bond pads of its component, whichever it is one of.
std::vector<pad_item_t*> rowOf(const pad_item_t& pad) {
  if (pad.kind == item_kind_t::bond_pad) return pad.component->bondPads;
  // Pins without a pad stay in the row as null, so that an index in it is still the pin's index.
  std::vector<pad_item_t*> pads;
  for (const component_pin_t& pin : pad.component->pins) pads.push_back(pin.pad);
  return pads;
}

// The cursor goes round the component, and stays at the pad that it finds.
pad_item_t* nextPadWithoutFanout(const design_t& design, const pad_item_t& source, int layer, int& cursor) {
  const std::vector<pad_item_t*> row = rowOf(source);
  for (;;) {
    // The cursor moves on before it looks, so a pad found earlier is not looked at first again. In
    // a row of 8 with source and cursor at 5, it tries 6, 7, 0 and so on up to 4, and gives up on
    // coming back to 5.
    cursor = (cursor + 1) % static_cast<int>(row.size());
    if (cursor == source.pin) return nullptr;
    pad_item_t* pad = row[static_cast<size_t>(cursor)];
    if (pad && !pad->net()->isUnassigned() && !padHasFanoutOnLayer(design, *pad, layer)) return pad;
  }
}

// Returns why it has not.
std::optional<why_left_t> copyFanout(design_t& design, const footprint_options_t& options, pad_item_t& source,
                                     pad_item_t& target, int layer) {
  fanout_chain_t chain = fanoutOf(design, source);
  if (chain.items.empty()) return why_left_t::noVia;
  if (chain.hasJunction) return why_left_t::branched;
  if (!connectionAt(target)) return why_left_t::withoutConnection;
  if (const auto why = whyBarred(design, target, layer)) return why;
  if (!target.layers.contains(layer) ||
      netTrackWidth(design, *target.net(), layer, design.options.widthType) == 0)
    return why_left_t::otherLayer;
  // The via is chosen for the target's net, so it may differ from the one at the source.
  const std::optional<fanout_via_t> via = viaPadExtent(design, options, *target.net(), layer);
  if (!via) return why_left_t::noVia;
  // With the source at (100, 200) and the target at (100, 300), the shift is (0, 100) and a corner
  // at (150, 200) goes to (150, 300).
  const point_t shift = pointDelta(source.position, target.position);
  for (point_t& corner : chain.corners) corner = {corner.x + shift.x, corner.y + shift.y};
  new_fanout_t copy(design, target, layer, chain.corners, *via);
  if (!copy.fits() || copy.touchesOwnNet()) return why_left_t::noRoom;
  copy.insert({connectionAt(target)});
  return {};
}

// --- Turning and mirroring ---

point_t transformed(const design_t& design, const pad_item_t& pad, point_t point,
                    fanout_transform_t transform) {
  const point_t centre = pad.position;
  // An angle below 1 is taken as 1, so a setting of 0 still turns the fan-out.
  if (transform == fanout_transform_t::rotate)
    return rotatePoint(point, centre, std::max(design.options.angle, 1));
  // To reflect across the component's own axis, the point is turned back by the component's angle,
  // reflected, and turned forward again. Both turns use the same truncated angle, so they cancel
  // out. At rotation 0 with the centre at (100, 50), the point (130, 60) is mirrored to (70, 60)
  // and flipped to (130, 40).
  const double rotation = std::trunc(pad.component->record->rotation);
  const double angle = componentMirrored(*pad.component) ? -rotation : rotation;
  point = rotatePoint(point, centre, -angle);
  const auto axis = transform == fanout_transform_t::mirror ? &point_t::x : &point_t::y;
  point.*axis = 2 * centre.*axis - point.*axis;
  return rotatePoint(point, centre, angle);
}

// Adds the tracks and vias by which a spiral goes on from the last via until it spans the layers.
void collectViaStepChain(std::vector<item_t*>& items, layer_span_t span) {
  // The list must already end with a via. For a span of 1 to 4 and a first via on 1 to 2, a via on
  // 2 to 3 and one on 3 to 4 are added, and then the span is covered.
  for (layer_span_t spanned = items.back()->layers; spanned.clippedTo(span) != span;) {
    std::vector<item_t*> onward = listContacts(*items.back());
    std::erase_if(onward,
                  [&](item_t* item) { return !isTrack(item->kind) || std::ranges::count(items, item) > 0; });
    const fanout_chain_t step =
        onward.size() == 1 ? chainToVia(*items.back(), *onward.front()) : fanout_chain_t{};
    // What has been collected up to here is kept. Going on takes exactly one new track without a
    // junction, and a via that is already listed ends the search, which would otherwise go round
    // in circles.
    if (step.items.empty() || step.hasJunction || std::ranges::count(items, step.items.back()) > 0) return;
    items.insert(items.end(), step.items.begin(), step.items.end());
    spanned.extend(items.back()->layers);
  }
}

// What went on from the old via is reached by connections from the new one; those of the pad stay there.
void replaceFanout(design_t& design, pad_item_t& pad, const std::vector<item_t*>& old, new_fanout_t& fanout) {
  const deferred_delete_t deferred(design);
  tellNetChanging(design, *pad.net());
  rerootAtItem(design, pad);
  // This list has to be taken before the unrouting. Connections at the pad that are not in it have
  // come about through the removal, and just these are handed to the new fan-out.
  const std::vector<item_t*> before = listContacts(pad);
  unrouteItems(design, {old.rbegin(), old.rend()});
  std::vector<item_t*> connections = listContacts(pad);
  std::erase_if(connections, [&](item_t* item) {
    return item->kind != item_kind_t::connection || std::ranges::count(before, item) > 0;
  });
  fanout.insert(connections);
}

// Wire bonds lead to a bond pad on its other side.
bool hasSeveralTracks(const design_t& design, const pad_item_t& pad) {
  return std::ranges::count_if(listContacts(pad), [&](const item_t* item) {
           return isTrack(item->kind) && !isWireBond(design, *item);
         }) > 1;
}

// Returns why it has not.
std::optional<why_left_t> transformFanout(design_t& design, const footprint_options_t& options,
                                          pad_item_t& pad, fanout_transform_t transform) {
  const int layer = padRoutingLayer(design, pad);
  if (const auto why = whyBarred(design, pad, layer)) return why;
  fanout_chain_t chain = fanoutOf(design, pad);
  if (chain.items.empty()) return why_left_t::noVia;
  if (chain.hasJunction || hasSeveralTracks(design, pad)) return why_left_t::branched;
  std::vector<point_t> corners = chain.corners;
  for (point_t& corner : corners) corner = transformed(design, pad, corner, transform);
  // Nothing to do counts as success: a via right on the pad has no corners, and a straight track
  // along the axis is its own mirror image.
  if (corners == chain.corners) return {};
  const std::optional<fanout_via_t> via = viaPadExtent(design, options, *pad.net(), layer);
  if (!via) return why_left_t::noVia;
  // The further vias of a spiral must be in the list before the checks below, so that a fixed one
  // among them bars the change and so that they are removed along with the rest.
  if (via->choice.spiral) collectViaStepChain(chain.items, via->choice.span);
  if (std::ranges::any_of(chain.items, [](const item_t* item) { return isFixedOrHeld(*item); }))
    return why_left_t::fixed;
  new_fanout_t fanout(design, pad, layer, corners, *via);
  // The old items are still on the board here, so they are named as ones that the new fan-out may
  // touch.
  if (!fanout.fits() || fanout.touchesOwnNet(chain.items)) return why_left_t::noRoom;
  replaceFanout(design, pad, chain.items, fanout);
  return {};
}

}  // namespace

left_over_t copyFootprints(design_t& design, const footprint_options_t& options) {
  const command_scope_t command(design, "Footprint Copying");
  const locked_redraw_t redraw(design);
  std::vector<pad_item_t*> sources = selectedPadsWithFanout(design);
  // With nothing selected the condition is never called, so sources[0] is not read from an empty
  // list.
  if (std::ranges::any_of(sources,
                          [&](const pad_item_t* pad) { return pad->component != sources[0]->component; }))
    return why_left_t::severalComponents;
  std::ranges::stable_sort(sources, {}, [](const pad_item_t* pad) { return footprintPinNumber(*pad); });
  int cursor = 0;
  left_over_t left;
  for (pad_item_t* source : sources) {
    const int layer = padRoutingLayer(design, *source);
    if (layer == 0) {
      left.add(why_left_t::otherLayer);
      continue;
    }
    // A cursor of 0 starts at the source's own pin; any other value carries on behind the pad
    // found last, so that successive sources fill successive pads.
    if (cursor == 0) cursor = source->pin;
    pad_item_t* target = nextPadWithoutFanout(design, *source, layer, cursor);
    // Without a free pad the whole command ends, and the sources still to come are not counted as
    // left over.
    if (!target || checkInterrupt()) return left;
    left.add(copyFanout(design, options, *source, *target, layer));
  }
  return left;
}

left_over_t transformFootprints(design_t& design, const footprint_options_t& options,
                                fanout_transform_t transform) {
  // The names are picked by the enum's value, so they must stay in the order rotate, mirror, flip.
  constexpr std::string_view NAMES[] = {"Footprint Rotating", "Footprint Mirroring", "Footprint Flipping"};
  const command_scope_t command(design, NAMES[static_cast<size_t>(transform)]);
  const locked_redraw_t redraw(design);
  const std::vector<pad_item_t*> pads = selectedPadsWithFanout(design);
  left_over_t left;
  for (auto pad = pads.rbegin(); pad != pads.rend(); ++pad) {
    if (checkInterrupt()) return {};
    left.add(transformFanout(design, options, **pad, transform));
  }
  return left;
}

}  // namespace kavit
