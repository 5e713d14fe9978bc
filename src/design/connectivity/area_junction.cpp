/*
 * Makes a junction in the area's group, on its lowest layer, and links it to the area before
 * adding it to the design.
 */
#include "design/connectivity/area_junction.h"

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"

namespace kavit {

item_t& junctionOnArea(design_t& design, item_t& area, point_t point) {
  // The junction may therefore lie elsewhere than the point asked for.
  const point_t at = pointInCopper(point, area) ? point : nearestOutlinePoint(point, area);
  item_t& junction = *createJunction(design, area.group, at, area.layers.low);
  linkItems(area, junction);
  addItemToDesign(design, junction);
  return junction;
}

}  // namespace kavit
