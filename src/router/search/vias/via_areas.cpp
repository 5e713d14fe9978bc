/*
 * Puts off the search for via sites until it is worth its cost. A region first gets a single node
 * for a whole area of possible via centres; only a scan of that area collects the obstacles around
 * and offers real sites. Where routing may be crossed, a scan can offer a second, dearer area,
 * which has a scan of its own. What a scan did not cover goes back as smaller areas of the same
 * kind. The scans share one buffer for the surroundings.
 */
#include "router/search/vias/via_areas.h"

#include <optional>

#include "design/design.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/search/expansion.h"
#include "router/search/node_store.h"
#include "router/search/regions/rectangles.h"
#include "router/search/regions/region_exits.h"
#include "router/search/search.h"
#include "router/search/targets.h"
#include "router/search/vias/crossing_sites.h"
#include "router/search/vias/via_blocks.h"
#include "router/search/vias/via_sites.h"

namespace kavit {

namespace {

// Null when no vias start on this layer; to be tested before use.
const via_extents_t* viasFrom(const search_t& search, const search_marker_t& region) {
  return search.current.vias[region.layers.low].get();
}

std::optional<search_node_t> areaNode(search_t& search, node_kind_t kind, search_marker_t& region,
                                      const box_t& centres) {
  // Snapping inwards can leave nothing: a box between two lines of the via grid has no place for a
  // centre.
  const box_t places = snapRectToInside(centres, search.design.rules.viaGrid);
  if (!viasFrom(search, region) || isEmptyBox(places)) return std::nullopt;
  search_node_t node = makeSearchNode(kind, ALL_SIDES, places, region.layers.low, &region);
  if (!enterFrom(search, region, places, node)) return std::nullopt;
  return node;
}

bool mayCrossRouting(const search_t& search) {
  // A percentage of 0 turns crossing off, it does not make it free.
  return search.design.options.errors && search.costs.viaErrorPercent > 0;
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
      // Clipped to the centres that were looked at. With a width of 600, a pad from 0 to 1000
      // counts from -600 to 1600.
      const box_t near = boxOverlap(grownBox(part->box, width), around.centres);
      if (!isEmptyBox(near)) extendBoxByBox(near, all);
    }
  // One box around all of them, so places between two distant pads are in it as well; empty when
  // there is no such pad.
  return all;
}

// Offers what a search for sites left of its centres, in pieces next to the region.
template <class Offer>
void offerRest(const search_t& search, const search_marker_t& region, const box_t& centres, const box_t& done,
               Offer&& offer) {
  if (done == centres) return;
  // Pieces that do not meet the region are dropped.
  for (const box_t& piece : rectDifference(done, centres, std::max(search.design.rules.viaGrid, 1)))
    if (!isEmptyBox(piece) && boxesOverlap(piece, region.box)) offer(piece);
}

}  // namespace

void expandVias(search_t& search, search_marker_t& region) {
  if (!search.lazyVias) return offerViasByBlocks(search, region);
  const coord_t half = search.current.halfWidth[region.layers.low];
  if (rectFitsGrid(region.box, ALL_SIDES, search.design.rules.trackGrid, half))
    offerViaArea(search, region, region.box);
}

void offerViaArea(search_t& search, search_marker_t& region, const box_t& centres) {
  if (auto node = areaNode(search, node_kind_t::viaArea, region, centres)) viaSiteNode(search, *node);
}

void offerCrossingArea(search_t& search, search_marker_t& region, const box_t& centres, int32_t price) {
  // This is how centresAtOwnPads says that there is no pad to cross at.
  if (isEmptyBox(centres)) return;
  auto node = areaNode(search, node_kind_t::crossingArea, region, centres);
  if (!node) return;
  // This only ranks the area among the other nodes; offerCrossingSites works out prices from the
  // routing that is really crossed.
  node->cost = addCost(node->cost, price);
  viaSiteNode(search, *node);
}

// What the node of offerViaArea would cost, without offering it; INFINITE_COST when there would be
// none.
int32_t viaAreaCost(search_t& search, search_marker_t& region, const box_t& centres) {
  auto node = areaNode(search, node_kind_t::viaArea, region, centres);
  if (!node) return INFINITE_COST;
  estimateToTarget(search, *node);
  return std::max(node->cost, node->estimate);
}

void scanViaArea(search_t& search, search_marker_t& region, const box_t& centres) {
  const via_extents_t* vias = viasFrom(search, region);
  const box_t places = snapRectToInside(centres, search.design.rules.viaGrid);
  if (!vias || isEmptyBox(places)) return;
  // Shared by all scans and filled anew by each. It is read up to the last line here, so nothing
  // called in between may collect surroundings again.
  via_surroundings_t& around = search.expansion.vias.around;
  collectViaSurroundings(search, region, *vias, places, around);
  int found = 0;
  for (const via_type_t& type : vias->types)
    found += via_sites_t(search, region, type, around, type.excluded).offerAll();

  if (!around.crossable.empty() && mayCrossRouting(search)) {
    const bool hasSurfacePad =
        std::ranges::any_of(around.own, [](const item_part_t* part) { return isPadKind(part->kind); });
    // From the cheaper of the two costs: with 5000, 8000 and 50 percent it is 2500. The product
    // may not fit into 32 bits, hence the wider type and the limit below.
    const int64_t price = int64_t{std::min(search.costs.ripupSelectedCost, search.costs.errorCost)} *
                          search.costs.viaErrorPercent / 100;
    const bool atPads = search.costs.viasCrossAtPadsOnly;
    // Clear sites make crossing needless unless a pad of the net is near. With viasCrossAtPadsOnly
    // their number does not matter, but the area shrinks to the surroundings of such pads.
    if (atPads || found == 0 || hasSurfacePad)
      offerCrossingArea(search, region, atPads ? centresAtOwnPads(around, *vias) : around.centres,
                        static_cast<int32_t>(std::min<int64_t>(price, INFINITE_COST)));
  }
  offerRest(search, region, places, around.centres,
            [&](const box_t& piece) { offerViaArea(search, region, piece); });
}

void scanCrossingArea(search_t& search, search_marker_t& region, const box_t& centres) {
  const via_extents_t* vias = viasFrom(search, region);
  const box_t places = snapRectToInside(centres, search.design.rules.viaGrid);
  if (!vias || isEmptyBox(places) || !mayCrossRouting(search)) return;
  via_surroundings_t& around = search.expansion.vias.around;
  // Collected again, since other scans may have used the buffer after this area was offered.
  collectViaSurroundings(search, region, *vias, places, around);
  for (const via_type_t& type : vias->types)
    if (!type.layerByLayer) offerCrossingSites(search, region, type, around);
  offerRest(search, region, places, around.centres, [&](const box_t& piece) {
    offerCrossingArea(search, region, piece, search.costs.ripupSelectedCost);
  });
}

}  // namespace kavit
