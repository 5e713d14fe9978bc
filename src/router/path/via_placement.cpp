/*
 * Chooses the padstack that joins two layers at a point and finds out what placing it there would
 * cost. A placed via is only a plan; to price it, a via item is made for a moment so that the
 * tests meant for board items can be run on it, and is deleted again before the price is returned.
 * Two planned vias are compared by their padstack shapes alone, without making items.
 */
#include "router/path/via_placement.h"

#include "checks/clearance_check.h"
#include "design/editing/delete_item.h"
#include "design/items/create_item.h"
#include "design/measuring/separation.h"
#include "design/records/pad_shapes.h"
#include "design/records/via_spans.h"
#include "geometry/coordinate.h"
#include "router/path/waiting_pins.h"
#include "router/search/search.h"
#include "router/search/vias/via_obstacles.h"

namespace kavit {

placed_via_t viaBetween(const search_t& search, point_t at, int layerA, int layerB) {
  const layer_span_t span = singleViaSpan(search.design, layerA, layerB);
  // Definition stays null here, which viaPrice answers with BLOCKED_WAY and viasTooClose with
  // false.
  if (span.empty()) return {at, span};
  return {at, span, viaPadstackForSpan(search.design, *search.current.net, span)};
}

bool liesOnSurfacePad(const design_t& design, const item_t& item) {
  if (item.kind != item_kind_t::via || design.options.viasUnderSmd) return false;
  return design.tree.visit(item.box, item.layers, [&](const item_part_t& part) {
    return (part.kind == item_kind_t::pad || part.kind == item_kind_t::bond_pad) &&
           part.item->net() == item.net() && isSurfacePad(*part.item) && copperTouches(item, part);
  });
}

bool crowdsSurfacePad(design_t& design, item_t& item) {
  if (item.kind != item_kind_t::via || design.options.viasUnderSmd) return false;
  // Looks in the clearance region rather than in the via's own box, since a pad can be too near
  // without touching it. The region only finds candidates; itemsSeparated decides.
  return design.tree.visit(clearanceRegion(design, item, 1), item.layers, [&](const item_part_t& part) {
    item_t& pad = *part.item;
    return (pad.kind == item_kind_t::pad || pad.kind == item_kind_t::bond_pad) && pad.net() == item.net() &&
           isSurfacePad(pad) && !itemsSeparated(design, item, pad);
  });
}

int64_t viaPrice(search_t& search, const way_prices_t& prices, const placed_via_t& via) {
  if (!via.definition) return BLOCKED_WAY;
  design_t& design = search.design;
  pad_item_t* item = createViaItem(design, search.current.net->groups, via.definition, via.at, via.span,
                                   fix_state_t::unfixed);
  // A price of BLOCKED_WAY, from either side, also keeps the loop below from running, so no layer
  // is looked at in vain.
  int64_t price = liesOnSurfacePad(design, *item) ? BLOCKED_WAY : conflictsPrice(search, *item);
  // The width of the whole item serves for each layer, even where the copper of one layer is
  // smaller.
  const coord_t size = item->box.ur.x - item->box.ll.x;
  for (int layer = via.span.low; layer <= via.span.high && price < BLOCKED_WAY; ++layer)
    price += prices.crowdedPin() * crowdedPins(search, via.at, size, layer);
  // The item belongs to this function. A return added above this line would have to delete it,
  // too.
  deleteItem(design, item);
  return price;
}

namespace {

box_t copperOf(const design_t& design, const placed_via_t& via, int layer) {
  const pad_shape_t* shape = padstackShapeOnLayer(design, *via.definition, 0, 0, false, layer);
  // A padstack may have no copper on a layer. The loop in viasTooClose skips such layers.
  if (!shape) return {};
  const box_t& box = shape->box;
  return {{box.ll.x + via.at.x, box.ll.y + via.at.y}, {box.ur.x + via.at.x, box.ur.y + via.at.y}};
}

}  // namespace

bool viasTooClose(const search_t& search, const placed_via_t& a, const placed_via_t& b) {
  if (!a.definition || !b.definition) return false;
  const design_t& design = search.design;
  const net_t* net = search.current.net;
  const layer_span_t common = a.span.clippedTo(b.span);
  if (common.empty() && !design.rules.stackedVias) {
    // Without a common layer only the two layers that face each other count. With a on 0 to 1 and
    // b on 2 to 3, a is the upper one, and its copper on 1 is compared with that of b on 2.
    const placed_via_t &upper = a.span.high < b.span.low ? a : b, &lower = &upper == &a ? b : a;
    return boxesOverlapStrictly(copperOf(design, upper, upper.span.high),
                                copperOf(design, lower, lower.span.low));
  }
  for (int layer = common.low; layer <= common.high; ++layer) {
    const box_t copperA = copperOf(design, a, layer), copperB = copperOf(design, b, layer);
    if (isEmptyBox(copperA) || isEmptyBox(copperB)) continue;
    const coord_t spacing = spacingBetween(design, item_kind_t::via, net, item_kind_t::via, net, layer);
    // Copper at exactly the spacing passes, as the overlap has to be strict: a box that ends at 50
    // grows to 60 with a spacing of 10, and one that starts at 60 is still far enough away. A
    // negative spacing counts as 0.
    if (boxesOverlapStrictly(grownBox(copperA, std::max(spacing, 0)), copperB)) return true;
  }
  return false;
}

}  // namespace kavit
