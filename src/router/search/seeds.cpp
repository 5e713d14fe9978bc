// The first nodes of a search: the ways out of everything that the source group consists of.
#include "checks/clearance_check.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/search/crossing_prices.h"
#include "router/search/delay_window.h"
#include "router/search/expansion.h"
#include "router/search/move_costs.h"
#include "router/search/node_store.h"
#include "router/search/pad_exits.h"
#include "router/search/pad_part_cost.h"
#include "router/search/regions/free_rect_set.h"
#include "router/search/regions/rectangles.h"
#include "router/search/regions/region_exits.h"
#include "router/search/search.h"
#include "router/search/seed_rectangles.h"

namespace kavit {

namespace {

// Whether the search may go on with a seed of this price. An offered seed that finds no room ends the seeding
// of its item: then the store is full.
bool offerSeed(search_t& search, item_part_t& from, search_node_t& seed, int32_t price) {
  if (!enterFrom(search, from, centreLineRange(search, seed.box, seed.openSides, seed.layer), seed))
    return true;
  seed.cost = addCost(seed.cost, price);
  // Of two ways that cost the same, nets with a pin order take the one from a pin, others the one from a
  // track.
  if (isTrack(from.kind) == search.current.net->ordered) seed.cost = addCost(seed.cost, 1);
  if (search.delay.active) seed.delayKey += nodeDelay(search, seed);
  return pushSearchNode(search, seed, true) != nullptr;
}

// What a track of the net that starts at a pin would come too close to. Beyond the routing area that may be
// nothing, but no track starts there.
crossing_t pinCrossing(search_t& search, item_t& item, int layer) {
  net_t& net = *search.current.net;
  const point_t at = referencePoint(item);
  const coord_t width = newTrackWidth(search, net, layer);
  track_item_t track = trialTrack(search.design, net, {at, at}, width, layer);
  if (!itemWithinArea(search.design, track)) return {BLOCKED, INFINITE_COST};
  if (item.perLayerParts) return padLayerPartCost(search, item, layer);
  crossing_t worst;
  forEachConflict(search.design, track, [&](const item_t& other) {
    const crossing_t crossing = conflictPrice(search, other);
    if (crossing.level > worst.level) worst = {crossing.level, std::max(worst.price, crossing.price)};
    return worst.level >= BLOCKED;
  });
  return worst;
}

// Where a track that starts at a position comes onto the grid. Pins seldom lie on it, and the nearest grid
// point may be too near to a neighbour: then one on another side, or none as long as the track runs straight.
point_t stubEnd(const search_t& search, const item_t& item, point_t at, int layer) {
  const net_t* net = search.current.net;
  const coord_t grid = search.design.rules.trackGrid,
                half = search.current.halfWidth[static_cast<size_t>(layer)];
  const coord_t margin = itemLayerClearance(search.design, item_kind_t::x_track, net, layer);
  const point_t nearest = nearGridPoint(at, grid);
  const point_t other{nearest.x < at.x ? gridAbove(at.x, grid) : gridBelow(at.x, grid),
                      nearest.y < at.y ? gridAbove(at.y, grid) : gridBelow(at.y, grid)};
  for (const point_t end : {nearest, point_t{other.x, nearest.y}, point_t{nearest.x, other.y}, other}) {
    const box_t stub = grownBox(boxOfTwoPoints(at, end), half);
    const bool meets =
        search.design.tree.visit(grownBox(stub, margin), spanOf(layer, layer), [&](const item_part_t& part) {
          return part.selfContained && part.item->net() != net && part.item != &item &&
                 itemBlocksRoute(search, part, item_kind_t::x_track) &&
                 boxesOverlapStrictly(spacingBox(search, part, item_kind_t::x_track, net, layer), stub);
        });
    if (!meets) return end;
  }
  return at;
}

// Pads, bond pads, vias and junctions: a track's width around the position and the grid point next to it.
// What stands too near on one side stops the region there when it grows.
void seedPointItem(search_t& search, item_t& item) {
  const point_t at = referencePoint(item);
  forEachShapePart(item, [&](item_part_t& part) {
    for (int layer = part.layers.low; layer <= part.layers.high; ++layer) {
      const layer_info_t& info = search.design.layers[layer];
      const coord_t half = search.current.halfWidth[static_cast<size_t>(layer)];
      if (!info.isRouted() || half == 0) continue;
      int sides = entrySides(item) & ALL_SIDES;
      if (search.costs.alongLayersOnly() && info.runsAlongX()) sides &= LEFT_RIGHT;
      if (search.costs.alongLayersOnly() && info.runsAlongY()) sides &= BOTTOM_TOP;
      if (sides == 0 || !itemRoutableOnLayer(search.design, item, layer)) continue;
      const crossing_t crossing = pinCrossing(search, item, layer);
      if (crossing.level >= BLOCKED || (crossing.level != 0 && !search.design.options.errors)) continue;
      search_node_t seed =
          makeSearchNode(node_kind_t::seed, sides,
                         grownBox(boxOfTwoPoints(at, stubEnd(search, item, at, layer)), half), layer, &item);
      seed.conflict = static_cast<uint8_t>(crossing.level);
      if (!offerSeed(search, item, seed, crossing.price)) return true;
    }
    return false;
  });
}

// Tracks and areas.
void seedStretches(search_t& search, item_t& item) {
  const auto seedPart = [&](item_part_t& part) {
    if (!part.selfContained) return;
    for (const free_rect_t& rect : seedRectangles(search, part)) {
      if (rect.level != 0 && !search.design.options.errors) continue;
      if (!rectFitsGrid(rect.box, rect.sides, search.design.rules.trackGrid,
                        search.current.halfWidth[rect.layer]))
        continue;
      search_node_t seed = makeSearchNode(node_kind_t::seed, rect.sides, rect.box, rect.layer, &part);
      seed.conflict = static_cast<uint8_t>(rect.level);
      offerSeed(search, part, seed, rect.price);
    }
  };
  seedPart(item);
  for (item_part_t* part : item.parts) seedPart(*part);
}

// Vias right under a surface-mount pad that lies on the via grid.
void seedSmdViaSites(search_t& search, item_t& item) {
  if (item.kind != item_kind_t::pad && item.kind != item_kind_t::bond_pad) return;
  const pad_item_t& pad = asPad(item);
  const coord_t grid = search.design.rules.viaGrid;
  const bool hasHole = !pad.definition || !pad.definition->record || pad.definition->record->drill != 0;
  if (hasHole || pad.layers.low != pad.layers.high || nearGridPoint(pad.position, grid) != pad.position)
    return;
  const auto seedPart = [&](const item_part_t& part) {
    if (!part.selfContained || !pointInBox(pad.position, part.box)) return;
    for (int layer = part.layers.low; layer <= part.layers.high; ++layer) {
      const layer_info_t& info = search.design.layers[layer];
      const coord_t half = search.current.halfWidth[static_cast<size_t>(layer)];
      if (!info.hasUse() || info.isBond()) continue;
      if (half == 0 && !netHasPlaneOnLayer(search.design, layer, *search.current.net)) continue;
      const box_t box = boxAround(pad.position, half);
      search_node_t site = makeSearchNode(node_kind_t::smdVia, ALL_SIDES, box, layer, &item);
      if (!enterFrom(search, item, box, site)) continue;
      if (search.delay.active) site.delayKey += nodeDelay(search, site);
      viaSiteNode(search, site, true);
    }
  };
  seedPart(item);
  for (const item_part_t* part : item.parts) seedPart(*part);
}

}  // namespace

search_node_t* viaSiteNode(search_t& search, search_node_t& node, bool unconditional) {
  const auto& vias = search.current.vias[node.layer];
  if (!vias) return nullptr;
  node.cost = addCost(node.cost, scaledViaCost(search, *search.current.net, vias->lowestRatio));
  return pushSearchNode(search, node, unconditional);
}

void seedSearch(search_t& search, group_t& source) {
  search.expansion.bounds = boardBox(search);
  setUpDelayWindow(search, source);
  for (item_t* item : itemsOf(source)) {
    if (entrySides(*item) == 0 || item->kind == item_kind_t::connection) continue;
    // A junction is the end of a track, unless routing by hand starts at one.
    if (item->kind == item_kind_t::junction && source.count != 1) continue;
    if (search.design.options.viasUnderSmd && search.current.ownViaSet) seedSmdViaSites(search, *item);
    if (padHasAngledExits(search, *item)) seedOddAnglePad(search, *item);
    if (padAtOddAngle(*item)) continue;
    if (isPointItem(item->kind))
      seedPointItem(search, *item);
    else
      seedStretches(search, *item);
  }
}

}  // namespace kavit
