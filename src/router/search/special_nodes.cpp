// What becomes of the nodes that stand for vias: regions on the layers that they lead to, targets reached, or
// the via sites of an area.
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "router/search/entry_costs.h"
#include "router/search/expansion.h"
#include "router/search/move_costs.h"
#include "router/search/node_store.h"
#include "router/search/regions/region_exits.h"
#include "router/search/search.h"
#include "router/search/vias/via_areas.h"
#include "router/search/vias/via_types.h"

namespace kavit {

namespace {

// Makes the region's marker on the node's own layer and hands it back, so that a caller can still
// set flags on it before anything expands from it.
search_marker_t& markRegion(search_t& search, search_node_t& node, const box_t& region) {
  search_marker_t& marker = *makeFloodMarker(search, region, node.layer);
  attachNodeToMarker(search, node, marker);
  return marker;
}

struct explored_t {
  bool isReached = false;             // at no more cost
  search_marker_t* region = nullptr;  // that holds the whole node
};

// What the search knows already about the place that a via leads to.
explored_t exploredAt(search_t& search, const search_node_t& node) {
  explored_t explored;
  const coord_t width = search.current.fullWidth[node.layer];
  search.store->markers.tree().visit(node.box, spanOf(node.layer, node.layer), [&](item_part_t& marker) {
    if (!boxesOverlapStrictly(marker.box, node.box)) return false;
    const box_t common = boxOverlap(marker.box, node.box);
    // One direction of the shared part is enough. With a width of 200, an overlap of 150 by 250
    // counts and one of 150 by 150 does not.
    if (std::max(common.ur.x - common.ll.x, common.ur.y - common.ll.y) >= width) {
      const auto entry = seedReachCost(search, marker, {node.entry, node.entry}, node.layer);
      // A tie counts as reached, so a via that brings no gain is not expanded again.
      explored.isReached = entry && entry->cost <= node.cost && !search.costs.alongLayersOnly();
    }
    // Being reached wins over being held: a marker that does both leaves the region null, and the
    // via is dropped.
    if (!explored.isReached && boxContains(marker.box, node.box)) explored.region = &asMarker(marker);
    return explored.isReached || explored.region;
  });
  return explored;
}

// The node closes on each path. A place already reached ends it, a region that holds the node
// takes it in, and otherwise a new region is grown around it.
void expandVia(search_t& search, search_node_t& node) {
  const explored_t explored = exploredAt(search, node);
  search_marker_t* region = explored.region;
  if (explored.isReached) {
    node.closed = true;
    return;
  }
  if (region) {
    node.closed = true;
    attachNodeToMarker(search, node, *region);
  } else {
    const box_t grown = growSearchRegion(search, node);
    const bool meetsOthers = regionMeetsOtherNet(search, grown, node);
    node.closed = true;
    region = &markRegion(search, node, grown);
    // Has to be set before the sides are swept: entering a target reads this flag to tell whether
    // crossings in the region are paid for.
    region->touchesOtherNets = meetsOthers;
  }
  // Attaching may leave the node at another marker. Then nothing goes on from this region on its
  // behalf.
  if (node.marker != region) return;
  sweepNodeSides(search, node);
  expandVias(search, *region);
}

void expandTargetVia(search_t& search, search_node_t& node) {
  node.closed = true;
  item_part_t& target = *node.target;
  const box_t centres = viaCentres(node);
  const bool meetsOthers = regionMeetsOtherNet(search, node.box, node);
  search_marker_t& marker = markRegion(search, node, node.box);
  marker.touchesOtherNets = meetsOthers;

  search_node_t reached =
      makeSearchNode(node_kind_t::target, ALL_SIDES, boxOverlap(target.box, node.box), node.layer, &marker);
  // The track should end where the target is joined, as near to the possible via centres as it
  // gets. A target without such a box offers all of its own.
  const box_t joint = clampBoxInto(centres, itemTargetBox(target).value_or(target.box));
  if (!enterFrom(search, marker, joint, reached)) return;
  const auto rest = pointReachCost(search, reached.entry, node.layer, target, false);
  if (!rest) return;
  // Only the estimate holds the rest of the way inside the target; the cost stays what it took to
  // enter.
  reached.estimate = addCost(reached.cost, *rest);
  reached.marker = reached.target = &target;
  reached.conflict = target.errorMark ? 2 : node.conflict;
  reached.closed = true;
  pushSearchNode(search, reached);
}

}  // namespace

void expandSpecialNode(search_t& search, search_node_t& node) {
  switch (node.kind) {
    case node_kind_t::via:
      return expandVia(search, node);
    case node_kind_t::targetVia:
      return expandTargetVia(search, node);
    case node_kind_t::smdVia: {
      node.closed = true;
      const box_t centres = node.box;
      return scanViaArea(search, markRegion(search, node, centres), centres);
    }
    case node_kind_t::viaArea:
    case node_kind_t::crossingArea: {
      node.closed = true;
      const box_t centres = node.box;
      // These nodes come out of a region that has its marker already, so their origin has to be
      // one and no new marker is made.
      search_marker_t& region = asMarker(*node.origin);
      return node.kind == node_kind_t::viaArea ? scanViaArea(search, region, centres)
                                               : scanCrossingArea(search, region, centres);
    }
    default:
      return;
  }
}

}  // namespace kavit
