/*
 * Makes a junction in an area's group, attaches it to the area and puts it on the board.
 */
#include "design/items/area_junction.h"

#include "design/items/board.h"
#include "design/items/contact_tests.h"
#include "design/items/contacts.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/items/separation.h"

namespace kavit {

item_t& junctionOnArea(design_t& design, item_t& area, point_t point) {
  // A point off the copper moves to the outline; the junction takes the area's lowest layer.
  const point_t at = pointInCopper(point, area) ? point : nearestOutlinePoint(point, area);
  item_t& junction = *createJunction(design, area.group, at, area.layers.low);
  linkItems(area, junction);
  addItemToDesign(design, junction);
  return junction;
}

}  // namespace kavit
