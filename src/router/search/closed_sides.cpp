/*
 * Keeps tracks from entering pads through closed sides by putting no-track areas on the board for
 * as long as the object lives. The constructors choose the pads; for each layer of a pad the open
 * sides are worked out, and each closed one gets a bar between the pad's middle and its edge. Each
 * area is remembered with its pad, to find the pad again and to delete the area at the end. The
 * design must therefore outlive the object, and nobody else may delete the areas.
 */
#include "router/search/closed_sides.h"

#include <algorithm>
#include <cmath>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/records/pad_shapes.h"
#include "geometry/coordinate.h"
#include "geometry/edge.h"
#include "geometry/grid.h"
#include "geometry/placement_rotation.h"
#include "router/search/regions/rectangles.h"
#include "router/search/search.h"

namespace kavit {

namespace {

// Ways at odd angles come to lie so far beside where they should.
constexpr coord_t ROUNDED = 5;

// How far a pad's sides are turned from those of the board that stand for them.
double angleOfSides(const pad_item_t& pad) {
  // Brings the angle into the range from -45 up to, but not including, 45: 100 becomes 10, and 45
  // becomes -45. Whole quarter turns drop out.
  const double angle = pad.angle - 90 * std::floor((pad.angle + 45) / 90);
  return pad.mirrored ? -angle : angle;
}

// The copper around the pad's centre as its sides see it: what it has on the layer, or gets when a track ends
// there.
box_t copperBox(const design_t& design, const item_t& item, int layer, double angle) {
  const pad_item_t& pad = asPad(item);
  const pad_shape_t* shape =
      pad.definition ? padstackShapeOnLayer(design, *pad.definition, pad.side, pad.angle, pad.mirrored, layer)
                     : nullptr;
  if (!shape) return {};
  outline_t outline = shape->outline;
  // Turned back first, so that the box lies close along the pad's own sides. The box of the turned
  // outline would be too large.
  rotateSegments(outline, {0, 0}, -angle);
  return edgesBox(outline);
}

}  // namespace

closed_sides_t::closed_sides_t(const search_t& search)
    : closed_sides_t(search.design, *search.current.net,
                     search.costs.alongLayersOnly() ? pad_exit_t::alongLayers : pad_exit_t::straight,
                     &search) {}

closed_sides_t::closed_sides_t(design_t& design, const net_t& net, pad_exit_t exit, const search_t* search)
    : design_(design), exit_(exit), search_(search) {
  // Takes each pad of the net, wherever it lies.
  for (item_t* item : itemsOf(net))
    if (item->kind == item_kind_t::pad) blockPad(*item);
}

closed_sides_t::closed_sides_t(design_t& design, const pad_item_t& pad, const box_t& within)
    : design_(design), exit_(pad_exit_t::turning) {
  // The pad that is asked about gets no bars, only others of its net that reach into the area.
  for (item_t* item : itemsOf(*pad.net()))
    if (item->kind == item_kind_t::pad && item != &pad && boxesOverlap(item->box, within)) blockPad(*item);
}

closed_sides_t::~closed_sides_t() {
  for (const block_t& block : blocks_) deleteItem(design_, block.area);
}

item_t* closed_sides_t::padOf(const item_t& area) const {
  const auto block = std::ranges::find(blocks_, &area, &block_t::area);
  // Null means that the area is not one of those made here.
  return block == blocks_.end() ? nullptr : block->pad;
}

void closed_sides_t::blockPad(item_t& pad) {
  // With all sides open only the direction of the layer can close any, and that goes by the axes
  // of the board, so the pad's own turn does not matter.
  const double angle = pad.sides == ALL_SIDES ? 0 : angleOfSides(asPad(pad));
  for (int layer = pad.layers.low; layer <= pad.layers.high; ++layer) {
    if (!itemRoutableOnLayer(design_, pad, layer)) continue;
    int open = pad.sides & ALL_SIDES;
    const layer_info_t& info = design_.layers[layer];
    // On a layer that runs along x, a pad with all sides open keeps left and right, and gets bars
    // at the bottom and the top.
    if (exit_ == pad_exit_t::alongLayers && info.runsAlongX()) open &= LEFT_RIGHT;
    if (exit_ == pad_exit_t::alongLayers && info.runsAlongY()) open &= BOTTOM_TOP;
    if (open == ALL_SIDES) continue;
    const box_t copper = copperBox(design_, pad, layer, angle);
    if (!isEmptyBox(copper)) blockSides(pad, copper, angle, layer, open);
  }
}

void closed_sides_t::blockSides(item_t& pad, const box_t& copper, double angle, int layer, int openSides) {
  const net_t& net = *pad.net();
  const point_t at = asPad(pad).position;
  // Without a search the width comes from the rules of the net and the width type in the options.
  const coord_t width = search_ ? newTrackWidth(*search_, net, layer)
                                : netTrackWidth(design_, net, layer, design_.options.widthType);
  // Rounded up, so that a track of 25 counts as 13 to each side.
  const coord_t half = (width + 1) / 2;
  // Where a track may run that ends at the pad.
  const point_t onGrid = angle == 0 ? pointDelta(at, nearGridPoint(at, design_.rules.trackGrid)) : point_t{};
  // Relative to the pad's centre. If the nearest grid point is 3 away in x and half the track is
  // 5, the entry is 13 wide, so a track that ends on either point stays free of the bars.
  const box_t entry = grownBox(boxOfTwoPoints({0, 0}, onGrid), angle == 0 ? half : half + ROUNDED);
  const coord_t spacing =
      std::max(spacingBetween(design_, item_kind_t::x_track, &net, pad.kind, &net, layer), 0);
  for (int side = 0; side < 4; ++side) {
    if (openSides & sideBit(side)) continue;
    box_t box = copper;
    const coord_t inner = sideOf(entry, side), outer = sideOf(copper, side);
    // The bar begins where the entry ends. With the entry's edge at 50 and the copper's at 200 it
    // covers 50 to 200; with the copper's at 120 it goes on to 150, as it is at least 100 deep.
    sideOf(box, oppositeSide(side)) = inner;
    // A track wider than the pad still finds a bar there.
    sideOf(box, side) = isFarSide(side) ? std::max(inner + 100, outer) : std::min(inner - 100, outer);
    // Towards an open neighbouring side the bar reaches beyond the copper by the spacing. Towards
    // a closed one it ends with the copper.
    for (const int beside : {(side + 1) & 3, (side + 3) & 3})
      if (angle == 0 && exit_ != pad_exit_t::turning && (openSides & sideBit(beside)))
        sideOf(box, beside) += isFarSide(beside) ? spacing : -spacing;
    // Nothing is left of the bar, and an area without extent must not be made.
    if (box.ll.x >= box.ur.x || box.ll.y >= box.ur.y) continue;
    const std::array<edge_t, 4> edges = boxOutlineEdges(box, 0);
    outline_t outline(edges.begin(), edges.end());
    // Turned around the pad's centre while that is still the origin, and moved to its place on the
    // board only afterwards.
    rotateSegments(outline, {0, 0}, angle);
    for (edge_t& edge : outline)
      for (point_t* p : {&edge.start, &edge.end}) *p = {p->x + at.x, p->y + at.y};
    // The area belongs to the unassigned net and does not lead back to the pad, so the pair is
    // kept in blocks_.
    area_item_t* block =
        createShapeOnLayers(design_, item_kind_t::no_track_area, design_.unassignedNet->groups,
                            spanOf(layer, layer), {outline}, {});
    addItemToDesign(design_, *block);
    blocks_.push_back({block, &pad});
  }
}

}  // namespace kavit
