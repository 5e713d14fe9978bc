#include "router/search/vias/via_areas.h"

#include <optional>

#include "design/design.h"
#include "geometry/coordinate.h"
#include "router/router.h"
#include "router/search/expansion.h"
#include "router/search/node_store.h"
#include "router/search/regions/rectangles.h"
#include "router/search/regions/region_exits.h"
#include "router/search/targets.h"
#include "router/search/vias/crossing_sites.h"
#include "router/search/vias/via_blocks.h"
#include "router/search/vias/via_sites.h"

namespace kavit {

namespace {

const via_extents_t* viasFrom(const router_t& router, const search_marker_t& region) {
  return router.current.vias[region.layers.low].get();
}

std::optional<search_node_t> areaNode(router_t& router, node_kind_t kind, search_marker_t& region,
                                      const box_t& centres) {
  const box_t places = snapRectToInside(centres, router.design.rules.viaGrid);
  if (!viasFrom(router, region) || isEmptyBox(places)) return std::nullopt;
  search_node_t node = makeSearchNode(kind, ALL_SIDES, places, region.layers.low, &region);
  if (!enterFrom(router, region, places, node)) return std::nullopt;
  return node;
}

bool mayCrossRouting(const router_t& router) {
  return router.design.options.errors && router.costs.viaErrorPercent > 0;
}

// Around those that are no more than a via's width from a surface pad of the net.
box_t centresAtOwnPads(const via_surroundings_t& around, const via_extents_t& vias) {
  const coord_t width = vias.largest.ur.x - vias.largest.ll.x;
  box_t all;
  for (const auto* parts : {&around.obstacles, &around.own})
    for (const item_part_t* part : *parts) {
      const item_t& item = *part->item;
      if (!isPadKind(item.kind) || item.group->state == group_state_t::idle ||
          item.layers.low != item.layers.high)
        continue;
      const box_t near = boxOverlap(grownBox(part->box, width), around.centres);
      if (!isEmptyBox(near)) extendBoxByBox(near, all);
    }
  return all;
}

// Offers what a search for sites left of its centres, in pieces next to the region.
template <class Offer>
void offerRest(const router_t& router, const search_marker_t& region, const box_t& centres, const box_t& done,
               Offer&& offer) {
  if (done == centres) return;
  for (const box_t& piece : rectDifference(done, centres, std::max(router.design.rules.viaGrid, 1)))
    if (!isEmptyBox(piece) && boxesOverlap(piece, region.box)) offer(piece);
}

}  // namespace

void expandVias(router_t& router, search_marker_t& region) {
  if (!router.lazyVias) return offerViasByBlocks(router, region);
  const coord_t half = router.current.halfWidth[region.layers.low];
  if (rectFitsGrid(region.box, ALL_SIDES, router.design.rules.trackGrid, half))
    offerViaArea(router, region, region.box);
}

void offerViaArea(router_t& router, search_marker_t& region, const box_t& centres) {
  if (auto node = areaNode(router, node_kind_t::viaArea, region, centres)) viaSiteNode(router, *node);
}

void offerCrossingArea(router_t& router, search_marker_t& region, const box_t& centres, int32_t price) {
  if (isEmptyBox(centres)) return;
  auto node = areaNode(router, node_kind_t::crossingArea, region, centres);
  if (!node) return;
  node->cost = addCost(node->cost, price);
  viaSiteNode(router, *node);
}

int32_t viaAreaCost(router_t& router, search_marker_t& region, const box_t& centres) {
  auto node = areaNode(router, node_kind_t::viaArea, region, centres);
  if (!node) return INFINITE_COST;
  estimateToTarget(router, *node);
  return std::max(node->cost, node->estimate);
}

void scanViaArea(router_t& router, search_marker_t& region, const box_t& centres) {
  const via_extents_t* vias = viasFrom(router, region);
  const box_t places = snapRectToInside(centres, router.design.rules.viaGrid);
  if (!vias || isEmptyBox(places)) return;
  via_surroundings_t& around = router.expansion.vias.around;
  collectViaSurroundings(router, region, *vias, places, around);
  int found = 0;
  for (const via_type_t& type : vias->types)
    found += via_sites_t(router, region, type, around, type.excluded).offerAll();

  if (!around.crossable.empty() && mayCrossRouting(router)) {
    const bool hasSurfacePad =
        std::ranges::any_of(around.own, [](const item_part_t* part) { return isPadKind(part->kind); });
    const int64_t price = int64_t{std::min(router.costs.ripupSelectedCost, router.costs.errorCost)} *
                          router.costs.viaErrorPercent / 100;
    const bool atPads = router.costs.viasCrossAtPadsOnly;
    if (atPads || found == 0 || hasSurfacePad)
      offerCrossingArea(router, region, atPads ? centresAtOwnPads(around, *vias) : around.centres,
                        static_cast<int32_t>(std::min<int64_t>(price, INFINITE_COST)));
  }
  offerRest(router, region, places, around.centres,
            [&](const box_t& piece) { offerViaArea(router, region, piece); });
}

void scanCrossingArea(router_t& router, search_marker_t& region, const box_t& centres) {
  const via_extents_t* vias = viasFrom(router, region);
  const box_t places = snapRectToInside(centres, router.design.rules.viaGrid);
  if (!vias || isEmptyBox(places) || !mayCrossRouting(router)) return;
  via_surroundings_t& around = router.expansion.vias.around;
  collectViaSurroundings(router, region, *vias, places, around);
  for (const via_type_t& type : vias->types)
    if (!type.layerByLayer) offerCrossingSites(router, region, type, around);
  offerRest(router, region, places, around.centres, [&](const box_t& piece) {
    offerCrossingArea(router, region, piece, router.costs.ripupSelectedCost);
  });
}

}  // namespace kavit
