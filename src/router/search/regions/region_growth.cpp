#include "router/search/regions/region_growth.h"

#include <optional>

#include "checks/clearance_check.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "router/search/crossing_prices.h"
#include "router/search/expansion.h"
#include "router/search/node_store.h"
#include "router/search/regions/free_rect_set.h"
#include "router/search/regions/rectangles.h"
#include "router/search/search.h"
#include "router/search/vias/via_types.h"

namespace kavit {

namespace {

// Nodes that run between or past copper without regard to the grid, or start at a pin beside it.
bool fitsAnyGrid(node_kind_t kind) {
  return kind == node_kind_t::push || kind == node_kind_t::diagonalEnd || kind == node_kind_t::seed;
}

// Whether what lies under the node counts as removed already: the way in has paid for crossing it.
bool crossesRouting(const search_node_t& node) {
  return node.conflict != 0 || (isMarker(node.origin) && asMarker(*node.origin).touchesOtherNets);
}

// Of the net's own copper only targets stand in the way of what starts on it.
bool isOwnCopper(const item_part_t& part) {
  const group_t* group = part.item->group;
  return group && group->state != group_state_t::pending &&
         (!isClosedToRoute(*part.item) || !isTrack(part.kind));
}

// Round copper leaves room at the corners of its box: the sides through which a track runs straight from a
// pin past an item whose box is too near.
int sidesPast(const search_t& search, const search_node_t& seed, item_t& item, const box_t& box) {
  if (!isPointItem(seed.origin->kind)) return 0;
  const point_t at = referencePoint(*seed.origin->item);
  int sides = 0;
  for (int side = 0; side < 4; ++side) {
    box_t way{at, at};
    coord_t& end = sideOf(way, side);
    end = isFarSide(side) ? std::max(end, sideOf(box, side)) : std::min(end, sideOf(box, side));
    track_item_t track = trialTrack(search.design, *search.current.net, lineSegment(way.ll, way.ur),
                                    search.current.fullWidth[seed.layer], seed.layer);
    if (itemsSeparated(search.design, track, item)) sides |= sideBit(side);
  }
  return sides;
}

// The centres of a via type, as wide across the layer as a track is.
box_t viaStart(const search_t& search, const search_node_t& node, bool xFirst) {
  const coord_t half = search.current.halfWidth[node.layer];
  const box_t box = viaCentres(node);
  return xFirst ? box_t{{box.ll.x, box.ll.y - half}, {box.ur.x, box.ur.y + half}}
                : box_t{{box.ll.x - half, box.ll.y}, {box.ur.x + half, box.ur.y}};
}

// Where a region starts that was entered off the grid: at a pin, or at the end of a track at an angle.
std::optional<point_t> startOffGrid(const item_part_t& region) {
  if (!isMarker(&region)) return std::nullopt;
  const auto& nodes = static_cast<const search_marker_t&>(*region.item).nodes;
  if (nodes.empty()) return std::nullopt;
  const search_node_t& first = *nodes.front();
  if (first.kind == node_kind_t::diagonalStart) return boxCentre(region.box);
  if (first.kind == node_kind_t::diagonalEnd) return first.entry;
  if (first.kind != node_kind_t::seed || !isPointItem(first.origin->kind)) return std::nullopt;
  return referencePoint(*first.origin->item);
}

}  // namespace

box_t regionBounds(search_t& search, const search_node_t& node) {
  if (search.delay.active)
    if (const auto area = delaySearchArea(search, node, node.box))
      return boxOverlap(*area, search.expansion.bounds);
  return search.expansion.bounds;
}

obstruction_t obstructionFor(const search_t& search, const search_node_t& node, const item_part_t& part) {
  if (!part.selfContained || (node.origin && sameMasterItem(part, *node.origin)) ||
      !itemBlocksRoute(search, part, item_kind_t::x_track))
    return {};
  if (node.kind == node_kind_t::push) return {part.box};
  const box_t box = spacingBox(search, part, item_kind_t::x_track, search.current.net, node.layer);
  const bool isCrossed =
      node.kind == node_kind_t::space || (node.kind == node_kind_t::diagonalEnd && !isPadKind(part.kind));
  if (isCrossed && node.conflict != 0 && boxesOverlap(box, node.box)) return {};
  // The far end of a track at an angle lies beside the copper that it follows.
  const bool passes = part.item->net() == search.current.net
                          ? isOwnCopper(part)
                          : crossesRouting(node) || node.kind == node_kind_t::diagonalEnd;
  if (passes) return {box};
  if (node.kind == node_kind_t::seed && boxesOverlapStrictly(box, node.box))
    return {box, ALL_SIDES & ~sidesPast(search, node, *part.item, box)};
  return {box, ALL_SIDES};
}

bool leadsStraightOut(const search_t& search, const item_part_t& region, const box_t& stretch, int sides) {
  const std::optional<point_t> start = startOffGrid(region);
  if (!start) return false;
  const coord_t half = search.current.halfWidth[region.layers.low];
  return ((sides & LEFT_RIGHT) && stretch.ll.y <= start->y - half && start->y + half <= stretch.ur.y) ||
         ((sides & BOTTOM_TOP) && stretch.ll.x <= start->x - half && start->x + half <= stretch.ur.x);
}

box_t growSearchRegion(search_t& search, const search_node_t& node) {
  if (node.kind == node_kind_t::diagonalStart) return node.box;
  const int layer = node.layer;
  const bool xFirst = !(search.design.layers[layer].runsAlongY() && (node.openSides & BOTTOM_TOP));
  const coord_t halfWidth = search.current.halfWidth[layer];
  const coord_t grid = search.design.rules.trackGrid;
  const coord_t margin = itemLayerClearance(search.design, item_kind_t::x_track, search.current.net, layer);
  const layer_span_t span = spanOf(layer, layer);
  const box_t bounds = regionBounds(search, node);

  const auto visit = [&](const box_t& window, auto&& take) {
    visitCopper(search, window, span, [&](const item_part_t& part) {
      take(part.box, [&] { return obstructionFor(search, node, part); });
      return false;
    });
    search.store->markers.tree().visit(window, span, [&](const item_part_t& marker) {
      if (isRegionInTheWay(node, marker)) take(marker.box, [&] { return obstruction_t{marker.box}; });
      return false;
    });
  };

  box_t box = node.kind == node_kind_t::via ? viaStart(search, node, xFirst) : node.box;
  int open = node.openSides;
  while (open) {
    int pair = 0;
    for (const int sides : {xFirst ? LEFT_RIGHT : BOTTOM_TOP, xFirst ? BOTTOM_TOP : LEFT_RIGHT}) {
      if (!(open & sides) || (!fitsAnyGrid(node.kind) && !rectFitsGrid(box, sides, grid, halfWidth) &&
                              !(node.origin && leadsStraightOut(search, *node.origin, box, open & sides))))
        continue;
      pair = sides;
      break;
    }
    if (pair == 0) break;
    box = growUntilObstacles(box, bounds, open & pair, margin, 8 * search.current.fullWidth[layer], visit);
    open &= ~pair;
  }
  return box;
}

bool regionMeetsOtherNet(search_t& search, const box_t& region, const search_node_t& node) {
  if (node.conflict != 0) return true;
  if (!crossesRouting(node)) return false;
  const net_t* net = search.current.net;
  const coord_t margin = itemLayerClearance(search.design, item_kind_t::x_track, net, node.layer);
  return search.design.tree.visit(
      grownBox(region, margin), spanOf(node.layer, node.layer), [&](const item_part_t& part) {
        return part.selfContained && part.item->net() != net &&
               itemBlocksRoute(search, part, item_kind_t::x_track) &&
               boxesOverlapStrictly(spacingBox(search, part, item_kind_t::x_track, net, node.layer), region);
      });
}

}  // namespace kavit
