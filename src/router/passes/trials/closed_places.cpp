/*
 * Turns the spot where one item lies in the way of another into a remembered rectangle, and later
 * puts the rectangles of one net on the board as areas closed to vias or tracks. The areas last as
 * long as their closed_places_t object, so the net has to be routed within its scope.
 */
#include "router/passes/trials/closed_places.h"

#include <array>

#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "geometry/edge.h"
#include "router/search/regions/rectangles.h"

namespace kavit {

std::optional<taken_place_t> placeTaken(const item_t& by, const item_t& from) {
  constexpr coord_t REACH = 10000;  // over the distance that they lack
  const bool isVia = by.kind == item_kind_t::via;
  const box_t common = isVia ? by.box : boxOverlap(grownBox(from.box, REACH), by.box);
  // The middle of it is enough to keep the same way out.
  const box_t box = grownBox(common, -std::min(common.ur.x - common.ll.x, common.ur.y - common.ll.y) / 4);
  // An overlap of 400 by 1000 loses 100 on each side and leaves 200 by 800. One without width or
  // height, or boxes that do not meet at all, leave nothing to remember.
  if (box.ll.x >= box.ur.x || box.ll.y >= box.ur.y) return std::nullopt;
  return taken_place_t{by.net(), isVia ? item_kind_t::no_via_area : item_kind_t::no_track_area, by.layers,
                       box};
}

closed_places_t::closed_places_t(design_t& design, const net_t& net, const std::vector<taken_place_t>& places)
    : design_(design) {
  for (const taken_place_t& place : places) {
    // The list may hold places of several nets, and only those taken by this one are closed.
    if (place.net != &net) continue;
    const std::array<edge_t, 4> edges = boxOutlineEdges(place.box, 0);
    areas_.push_back(createShapeOnLayers(design, place.closedTo, design.unassignedNet->groups, place.layers,
                                         {outline_t(edges.begin(), edges.end())}, {}));
    addItemToDesign(design, *areas_.back());
  }
}

closed_places_t::~closed_places_t() {
  for (item_t* area : areas_) deleteItem(design_, area);
}

}  // namespace kavit
