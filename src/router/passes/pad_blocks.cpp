#include "router/passes/pad_blocks.h"

#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "geometry/edge.h"
#include "router/router.h"
#include "router/search/crossing_prices.h"
#include "router/search/regions/rectangles.h"

namespace kavit {

pad_blocks_t::pad_blocks_t(router_t& router) : router_(router) {
  for (const item_t* item : itemsOf(*router.search.current.net))
    if (item->kind == item_kind_t::pad && !padAtOddAngle(*item)) blockPad(*item);
}

pad_blocks_t::~pad_blocks_t() {
  for (item_t* block : blocks_) deleteItem(router_.design, block);
}

void pad_blocks_t::blockPad(const item_t& pad) {
  const design_t& design = router_.design;
  forEachShapePart(pad, [&](const item_part_t& part) {
    for (int layer = part.layers.low; layer <= part.layers.high; ++layer) {
      if (!itemRoutableOnLayer(design, pad, layer)) continue;
      int open = pad.sides & ALL_SIDES;
      const char direction = design.layers[layer].direction;
      if (router_.costs.alongLayersOnly() && direction == 'X') open &= LEFT_RIGHT;
      if (router_.costs.alongLayersOnly() && direction == 'Y') open &= BOTTOM_TOP;
      if (open != ALL_SIDES) blockSides(part, layer, open);
    }
    return false;
  });
}

void pad_blocks_t::blockSides(const item_part_t& part, int layer, int openSides) {
  design_t& design = router_.design;
  const net_t& net = *router_.search.current.net;
  const point_t at = asPad(*part.item).position;
  // Where a track may run that ends at the pad.
  const box_t entry = grownBox(boxOfTwoPoints(at, nearGridPoint(at, design.rules.trackGrid)),
                               router_.search.current.halfWidth[static_cast<size_t>(layer)]);
  const coord_t spacing =
      std::max(spacingBetween(design, item_kind_t::x_track, &net, part.kind, &net, layer), 0);
  for (int side = 0; side < 4; ++side) {
    if (openSides & sideBit(side)) continue;
    box_t box = part.box;
    const coord_t inner = sideOf(entry, side), outer = sideOf(part.box, side);
    sideOf(box, oppositeSide(side)) = inner;
    sideOf(box, side) = isFarSide(side) ? std::max(inner, outer) : std::min(inner, outer);
    for (const int beside : {(side + 1) & 3, (side + 3) & 3})
      if (openSides & sideBit(beside)) sideOf(box, beside) += isFarSide(beside) ? spacing : -spacing;
    if (box.ll.x >= box.ur.x || box.ll.y >= box.ur.y) continue;
    const std::array<edge_t, 4> edges = boxOutlineEdges(box, 0);
    area_item_t* block =
        createShapeOnLayers(design, item_kind_t::no_track_area, design.unassignedNet->groups,
                            spanOf(layer, layer), {outline_t(edges.begin(), edges.end())}, {});
    addItemToDesign(design, *block);
    blocks_.push_back(block);
  }
}

}  // namespace kavit
