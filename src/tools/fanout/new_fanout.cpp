/*
 * Makes the tracks and the via that lead a pad to another layer, tries them off the board and then
 * links them into the net. viaPadExtent comes first, as the constructor needs its pad stack and
 * span. The constructor lines up the items from the pad outwards, and fits, insert and insertUpTo
 * count on the via being the last of items_. The tests leave no change behind. Both inserting
 * methods empty items_, so the destructor deletes just what was never inserted.
 */
#include "tools/fanout/new_fanout.h"

#include <algorithm>
#include <cmath>

#include "checks/clearance_check.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/editing/delete_item.h"
#include "design/editing/insert_path.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "design/records/pad_shapes.h"
#include "geometry/line_equation.h"
#include "router/search/closed_sides.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"
#include "runtime/text/formatted.h"
#include "tools/checked_step.h"
#include "tools/fanout/footprint_options.h"

namespace kavit {

// --- The via ---

namespace {

item_t* netPlaneItem(const net_t& net) {
  item_t* item = net.hasPlane ? net.root : nullptr;
  while (item && item->kind != item_kind_t::power_plane) item = nextItemOfNet(*item);
  return item;
}

// The next layer above that takes tracks, or else the next one below; 0 when there is none.
int neighbouringLayer(const layer_table_t& layers, int layer) {
  // found follows the layer numbers upwards, leaving out the layer itself, and the loop ends once
  // found is past it. If layers 1 to 4 all take tracks, layer 2 gives 3, and layer 4 gives 3 as
  // well.
  int found = 0;
  for (int other = layers.first; other <= layers.last && found < layer; ++other)
    if (layers[other].present && other != layer && !layers[other].isPlane() && !layers[other].isBond())
      found = other;
  return found;
}

}  // namespace

box_t padstackExtent(const design_t& design, const pad_definition_t& definition, int side, float angle,
                     int layer) {
  // Starting at the centre instead of with an empty box gives a stack without copper on this layer
  // a box of no size, which viaPadExtent refuses.
  box_t extent{{0, 0}, {0, 0}};
  for (const pad_shape_t& shape : padstackShapesAt(design, definition, side, angle, false, false).shapes)
    if (shape.layers.contains(layer)) extendBoxByBox(shape.box, extent);
  return extent;
}

namespace {

// The user may have named any pad stack. One that leads on has copper where the fan-out comes and on another
// layer, or its hole reaches the plane of the net.
bool leadsOn(const design_t& design, const fanout_via_t& via, int layer, const item_t* plane) {
  const pad_shape_set_t& stack = padstackShapesAt(design, *via.definition, 0, 0, false, false);
  const auto reaches = [&](int other) {
    return shapeGroupOnLayer(stack, other) ||
           (plane && plane->layers.low == other && std::ranges::any_of(stack.shapes, [&](const auto& shape) {
              return shape.layers.contains(other);
            }));
  };
  if (!shapeGroupOnLayer(stack, layer)) return false;
  for (int other = via.choice.span.low; other <= via.choice.span.high; ++other)
    if (other != layer && reaches(other)) return true;
  // An empty span passes here, so that viaPadExtent goes on to its second message, which tells why
  // no via is possible, instead of blaming the pad stack.
  return via.choice.span.empty();
}

}  // namespace

std::optional<fanout_via_t> viaPadExtent(const design_t& design, const footprint_options_t& options,
                                         const net_t& net, int layer) {
  const item_t* plane = netPlaneItem(net);
  // A net with a plane is led to the layer of that plane, any other net to a neighbouring layer.
  // From layer 1 to a plane on layer 4 the span is 1 to 4; option layers 2 and 6 widen it to 1 to
  // 6, before it is cut to the layers of the design.
  const int other = plane ? plane->layers.low : neighbouringLayer(design.layers, layer);
  layer_span_t span = spanOf(layer, other);
  if (options.layer1 != 0 && options.layer2 != 0) span.extend({options.layer1, options.layer2});
  span = span.clippedTo(design.layers.range());
  fanout_via_t via;
  if (other != 0) via.choice = chooseViaSpan(design, span.low, span.high);

  via.definition = options.viaName.empty() ? viaPadstackForSpan(design, net, via.choice.span)
                                           : findPadDefinition(design, options.viaName);
  if (via.definition) via.extent = padstackExtent(design, *via.definition, 0, 0, layer);
  if (!via.definition || via.extent.ll == via.extent.ur || !leadsOn(design, via, layer, plane)) {
    showMessage(9250060, "Pad stack for via not found or zero sized via.");
    return std::nullopt;
  }
  if (!via.choice.span.empty()) return via;
  // The text names the span that was asked for, since the chosen one is empty here.
  const std::string reason = other == 0 ? formatted("Only layer %d takes tracks.", layer)
                                        : formatted("No via joins layers %d and %d.", span.low, span.high);
  userInterface().showMessage(message_kind_t::warning, 9250061,
                              MIOgetMessage(9250061, "Via not possible.") + "\n" + reason);
  return std::nullopt;
}

bool hasViaOnPad(const std::vector<item_t*>& fanout, const pad_item_t& pad) {
  const auto isOnPad = [&pad](const item_part_t& copper) {
    // Only a real overlap counts: parts that just touch have distance 0.
    return forEachShapePart(
        pad, [&](const item_part_t& part) { return itemSeparation(copper, part).distance < 0; });
  };
  return std::ranges::any_of(fanout, [&](const item_t* item) {
    return item->kind == item_kind_t::via && forEachShapePart(*item, isOnPad);
  });
}

// --- The items ---

new_fanout_t::new_fanout_t(design_t& design, pad_item_t& pad, int layer, std::span<const point_t> corners,
                           const fanout_via_t& via)
    : design_(design), pad_(pad), layer_(layer) {
  const coord_t width = netTrackWidth(design, *pad.net(), layer, design.options.widthType);
  point_t before = pad.position, at = pad.position;
  for (const point_t corner : corners) {
    // A corner on the current point would make a track without length. A pad at (0,0) with corners
    // (0,0), (10,0) and (10,5) gets two tracks, and before and at end as (10,0) and (10,5), the
    // direction that a spiral starts from.
    if (corner == at) continue;
    before = std::exchange(at, corner);
    items_.push_back(createTrack(design, pad.group, {before, at}, width, layer, fix_state_t::unfixed));
  }
  if (via.choice.spiral) {
    addSpiral(via.choice.span, before, at);
  } else {
    items_.push_back(
        createViaItem(design, pad.group, via.definition, at, via.choice.span, fix_state_t::unfixed));
    addPadLayerPart(design, *items_.back(), layer);
  }
}

// It leads to the end of the span that is farther away.
void new_fanout_t::addSpiral(layer_span_t span, point_t from, point_t at) {
  // Counts the present layers on either side, the fan-out's own included. From layer 2 in a full
  // span of 1 to 6 that is 2 against 5, so the spiral goes to 6; on a tie it goes to the low end.
  const bool climbs = presentLayersInSpan(design_.layers, spanOf(span.low, layer_)) <
                      presentLayersInSpan(design_.layers, spanOf(layer_, span.high));
  const spiral_start_t start{pad_.group, at, static_cast<layer_t>(layer_), climbs ? span.high : span.low,
                             std::trunc(vectorAngleDegrees(from, at))};
  for (item_t* item : buildSpiralVias(design_, start, clearTestOf(design_))) items_.push_back(item);
}

new_fanout_t::~new_fanout_t() {
  for (item_t* item : items_) deleteItem(design_, item);
}

// On an inner layer a pad may have had no copper so far.
bool new_fanout_t::padHasRoom() const {
  // The part is on the pad for the test alone and is taken off before returning. If the pad needs
  // no new part, there is nothing to test.
  item_part_t* part =
      layerPartNeeded(design_, pad_, layer_) ? addPadLayerPart(design_, pad_, layer_) : nullptr;
  if (!part) return true;
  const bool isClear = itemIsClear(design_, *part);
  deletePart(design_, part);
  return isClear;
}

bool new_fanout_t::fits() const {
  // A spiral for which no vias were built leaves a track at the end, or no item at all, and is
  // refused here.
  if (items_.empty() || items_.back()->kind != item_kind_t::via) return false;
  if (design_.options.errors) return true;
  box_t box;
  for (const item_t* item : items_) extendBoxByBox(item->box, box);
  // Nothing reads closed again, but it must stay alive until both checks in the return are done.
  const closed_sides_t closed(design_, pad_, box);
  return itemsAreClear(design_, items_, NEW_ROUTING) && padHasRoom();
}

bool new_fanout_t::touchesOwnNet(const std::vector<item_t*>& ignored) const {
  return std::ranges::any_of(items_, [&](item_t* item) {
    // Copper of the same net is no conflict, so each item is lent to the unassigned net while it
    // is tested. The conflicts are then filtered for the pad's net, and the item gets its own
    // group back before the next one is tried.
    const scoped_value_t stranger(item->group, design_.unassignedNet->groups);
    return forEachConflict(design_, *item, [&](const item_t& other) {
      return other.net() == pad_.net() && &other != &pad_ && std::ranges::count(ignored, &other) == 0;
    });
  });
}

void new_fanout_t::insert(const std::vector<item_t*>& connections) {
  // The net is told before its first link changes, and the pad becomes the root, so that the new
  // items can hang from it in a chain: pad, tracks, via.
  tellNetChanging(design_, *pad_.net());
  rerootAtItem(design_, pad_);
  item_t* last = &pad_;
  for (item_t* item : std::exchange(items_, {})) {
    item->group = pad_.group;
    linkItems(*last, *item);
    addItemToDesign(design_, *item);
    last = item;
  }
  // From here on last is the via, and what led on from the pad now starts there.
  for (item_t* connection : connections) replaceContactRedrawn(design_, *connection, pad_, *last);

  item_t* plane = netPlaneItem(*pad_.net());
  std::vector<item_t*> noPath;
  // A plane already in the via's group needs no joining. Otherwise both ends of the path are the
  // same point and noPath is empty, so the two are joined without a track.
  if (plane && plane->group != last->group && itemsConnected(design_, *last, *plane))
    insertPathItems(design_, *last, *plane, referencePoint(*last), referencePoint(*last), noPath);
  syncItemLayerParts(design_, pad_);
  syncItemLayerParts(design_, *last);
}

void new_fanout_t::insertUpTo(pad_item_t& via) {
  tellNetChanging(design_, *pad_.net());
  // The fan-out's own via goes first and leaves items_, so that the path to the existing via is
  // made of the tracks alone.
  deleteItem(design_, items_.back());
  items_.pop_back();
  for (item_t* item : items_) addItemToDesign(design_, *item);
  std::vector<item_t*> tracks = std::exchange(items_, {});
  insertPathItems(design_, pad_, via, pad_.position, via.position, tracks);
  syncItemLayerParts(design_, pad_);
  syncItemLayerParts(design_, via);
}

}  // namespace kavit
