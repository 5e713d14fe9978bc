/*
 * Selects the routing area and decides which items and points lie inside it. setRoutingArea swaps
 * the selected area in the design; itemWithinArea, itemInRoutingArea and isOutOfReach build on one
 * another to judge items against it, and without a selected area every item is within. Boxes are
 * compared first, and exact shapes are measured only for items near the border. liesOutside and
 * leadsOutside work from the boundary records they meet in the design's tree instead of the
 * selected area.
 */
#include "design/items/routing_area.h"

#include <algorithm>
#include <array>
#include <strings.h>

#include "design/connectivity/contact_tests.h"
#include "design/design.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "geometry/coordinate.h"
#include "geometry/shape.h"

namespace kavit {

namespace {

// Of an item that keeps away from the border.
bool startsInside(const item_t& item, const area_item_t& area) {
  const point_t at = isTrack(item.kind)       ? asTrack(item).edge.start
                     : isPointItem(item.kind) ? referencePoint(item)
                                              : item.box.ll;
  // Distance 0, on the outline itself, still counts as inside. One point settles the matter, since
  // an item separated from the border cannot cross it.
  return pointOutlinesDistance(at, area.outline, area.holes) <= 0;
}

// The area's own records without an edge are rectangles that lie outside it, the same ones on every layer.
bool insideOutline(const design_t& design, item_t& item, area_item_t& area) {
  if (!boxContains(outlinesBox(area.outline), item.box)) return false;
  for (const item_part_t* part : area.parts) {
    if (!part->selfContained || part->ownsShape || !part->layers.contains(design.layers.first)) continue;
    if (boxContains(part->box, item.box)) return false;
    // An item partly over an outside rectangle cannot be judged by boxes, so the exact shapes
    // decide. With a rectangle from (0,0) to (20,20), an item box from (5,5) to (10,10) is outside
    // and one from (15,15) to (30,30) is measured; a box that overlaps no such rectangle is
    // inside.
    if (boxesOverlapStrictly(item.box, part->box))
      return itemsSeparated(design, item, area) && startsInside(item, area);
  }
  return true;
}

}  // namespace

void setRoutingArea(design_t& design, area_item_t* area) {
  if (area == design.routingArea) return;
  if (design.routingArea) removeItemFromDesign(design, *design.routingArea);
  design.routingArea = area;
  if (area) addItemToDesign(design, *area);
}

bool selectRoutingAreaByName(design_t& design, const std::string& name) {
  const auto& areas = design.routingAreas;
  // The exact match goes first, so that areas whose names differ only in case can both be
  // selected: with TOP and top in the list, top finds the second.
  auto found = std::ranges::find(areas, name, &area_item_t::name);
  if (found == areas.end())
    found = std::ranges::find_if(
        areas, [&](const area_item_t* area) { return ::strcasecmp(area->name.c_str(), name.c_str()) == 0; });
  if (found == areas.end()) return false;
  setRoutingArea(design, *found);
  return true;
}

// The item's own box reaches as far as what lies outside the area.
box_t routingAreaBox(const design_t& design) {
  return design.routingArea ? outlinesBox(design.routingArea->outline) : designExtents(design);
}

box_t boxForWays(const design_t& design) {
  box_t box;
  // The visit stops at the first boundary record, and the box gathered so far is dropped in favour
  // of the design's extents.
  const bool hasOutline = design.tree.visit(WHOLE_RANGE, {0, 255}, [&](const item_part_t& part) {
    if (part.kind == item_kind_t::via) {
      extendBoxByPoint(referencePoint(*part.item), box);
    } else {
      // Taking half the width off each side leaves the extent of the centre line: width 10 and a
      // box from (-5,-5) to (105,5) give (0,0) to (100,0).
      const coord_t half = isTrack(part.kind) ? asTrack(*part.item).width / 2 : 0;
      extendBoxByBox(
          {{part.box.ll.x + half, part.box.ll.y + half}, {part.box.ur.x - half, part.box.ur.y - half}}, box);
    }
    return isBoundary(part.kind);
  });
  return hasOutline ? designExtents(design) : box;
}

bool itemWithinArea(const design_t& design, item_t& item) {
  return !design.routingArea || insideOutline(design, item, *design.routingArea);
}

// One layer that is both present and active is enough; connections pass without a test of area or
// layers.
bool itemInRoutingArea(const design_t& design, item_t& item) {
  if (item.kind == item_kind_t::connection) return true;
  if (!itemWithinArea(design, item)) return false;
  for (int layer = item.layers.low; layer <= item.layers.high; ++layer)
    if (design.layers[layer].present && design.layers[layer].active) return true;
  return false;
}

bool isOutOfReach(const design_t& design, item_t& item) {
  return isFixedOrHeld(item) || (isRouting(item.kind) && !itemInRoutingArea(design, item));
}

bool liesOutside(const design_t& design, point_t at, layer_span_t layers) {
  // Being outside one area is enough. A point that meets no boundary record on these layers counts
  // as not outside.
  return design.tree.visit({at, at}, layers, [&](const item_part_t& part) {
    if (!isBoundary(part.kind)) return false;
    const area_item_t& area = asArea(*part.item);
    return pointOutlinesDistance(at, area.outline, area.holes) > 0;
  });
}

bool leadsOutside(const design_t& design, const item_t& connection) {
  return std::ranges::any_of(
      std::array{connection.start.first(), connection.end.first()}, [&](const item_t* end) {
        return end && isPointItem(end->kind) && liesOutside(design, referencePoint(*end), end->layers);
      });
}

bool contactsOnActiveLayers(const design_t& design, const item_t& item) {
  const layer_set_t contacts = contactLayers(design, item);
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer) {
    const layer_info_t& info = design.layers[layer];
    // A plane may be inactive and still pass. An item without contact layers passes too, as
    // nothing rules it out.
    if (contacts.has[static_cast<size_t>(layer)] && !info.active && !info.isPlane()) return false;
  }
  return true;
}

}  // namespace kavit
