/*
 * Computes a thin box centred between two pins and keeps it in the design as a no-track area over
 * the layer range, for as long as a detour_wall_t lives. Without a place nothing is added, and the
 * destructor has nothing to delete.
 */
#include "router/passes/detour_wall.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "geometry/edge.h"
#include "geometry/grown_box.h"

namespace kavit {

box_t wallAcross(const early_signal_t& signal, double share, bool isUpright) {
  constexpr int64_t HALF_THICKNESS = 50;
  const point_t from = referencePoint(*signal.before), to = referencePoint(*signal.pad);
  const point_t middle = midPoint(from, to);
  const double across = isUpright ? std::abs(to.x - from.x) : std::abs(to.y - from.y);
  // A way round one end goes out by the reach and back again, hence the half: for a length of
  // 1000, 400 across and a share of 1, the reach is 300, and 400 + 2 * 300 gives 1000. Pins
  // farther apart than the length get a reach of 0.
  const int64_t reach = truncateToCoord(std::max(share * (signal.length - across) / 2, 0.0));
  return isUpright ? grownWithinRange({middle, middle}, HALF_THICKNESS, reach)
                   : grownWithinRange({middle, middle}, reach, HALF_THICKNESS);
}

detour_wall_t::detour_wall_t(design_t& design, const std::optional<box_t>& place) : design_(design) {
  if (!place) return;
  const std::array<edge_t, 4> edges = boxOutlineEdges(*place, 0);
  wall_ = createShapeOnLayers(design, item_kind_t::no_track_area, design.unassignedNet->groups,
                              design.layers.range(), {outline_t(edges.begin(), edges.end())}, {});
  addItemToDesign(design, *wall_);
}

detour_wall_t::~detour_wall_t() {
  if (wall_) deleteItem(design_, wall_);
}

}  // namespace kavit
