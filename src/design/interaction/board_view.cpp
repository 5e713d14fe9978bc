/*
 * Decides what of the board counts as visible, for picking and selecting. isObjectVisible asks the
 * design's view about layers first and then, for connections, about their ends. Without a display
 * the view box spans the whole coordinate range, so that the displayed layers decide alone.
 */
#include "design/interaction/board_view.h"

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"

namespace kavit {

box_t board_view_t::viewBox() const {
  return {{MINCOORD, MINCOORD}, {MAXCOORD, MAXCOORD}};
}

bool board_view_t::isInView(point_t point) const {
  return pointInBox(point, viewBox());
}

coord_t board_view_t::pickTolerance(const design_t& design) const {
  return design.rules.trackGrid / 2;
}

bool board_view_t::isShown(const design_t& design, const item_t& item) const {
  if (item.kind == item_kind_t::connection) return true;
  // One displayed layer is enough, so a via through several layers stays visible while one of them
  // is.
  for (int layer = item.layers.low; layer <= item.layers.high; ++layer)
    if (design.layers[layer].displayed) return true;
  return false;
}

board_view_t& viewWithoutDisplay() {
  static board_view_t view;
  return view;
}

bool isObjectVisible(const design_t& design, const item_t& item, bool anyPlace) {
  if (item.kind == item_kind_t::junction || !design.view->isShown(design, item)) return false;
  if (anyPlace || item.kind != item_kind_t::connection) return true;
  const line_t line = itemEndPoints(item);
  return design.view->isInView(line.start) || design.view->isInView(line.end);
}

}  // namespace kavit
