/*
 * Makes track and via items out of a path and notes on the nets what the new route costs and what
 * it runs into. pathToItems builds the items; applyStoredPath uses it for a list of points and
 * keeps the items only if they are all clear. addRouteCostToNet and markRouteConflicts then work
 * on finished items and add to the priority of search.current.net, which must be set by then.
 */
#include "router/path/path_items.h"

#include "checks/clearance_check.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/records/pad_shapes.h"
#include "design/records/via_spans.h"
#include "router/path/traceback.h"
#include "router/search/crossing_prices.h"
#include "router/search/move_costs.h"
#include "router/search/regions/free_rect_set.h"
#include "router/search/search.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

item_t* makeVia(design_t& design, const path_record_t& record, group_t& group) {
  const layer_span_t span = singleViaSpan(design, record.layers.low, record.layers.high);
  const pad_definition_t* definition = viaPadstackForSpan(design, *group.net, span);
  // A path must not hold a via for which the net has no span or padstack.
  require(!span.empty() && definition);
  pad_item_t* via = createViaItem(design, &group, definition, record.position, span, fix_state_t::unfixed);
  addPadLayerPart(design, *via, record.layers.low);
  addPadLayerPart(design, *via, record.layers.high);
  return via;
}

}  // namespace

std::vector<item_t*> pathToItems(search_t& search, const path_t& path, group_t& group, bool addToDesign) {
  design_t& design = search.design;
  std::vector<item_t*> items;
  // Going backwards puts the item at the source end first. Without addToDesign the items stay
  // outside the design, and the caller has to add or delete them.
  for (size_t i = path.size(); i-- > 0;) {
    const path_record_t& record = path[i];
    if (record.kind == path_record_t::via) {
      items.push_back(makeVia(design, record, group));
    } else {
      const coord_t width = newTrackWidth(search, *group.net, record.layer);
      items.push_back(createTrack(design, &group, record.edge, width, record.layer, fix_state_t::unfixed));
    }
    if (addToDesign) addItemToDesign(design, *items.back());
  }
  return items;
}

bool applyStoredPath(search_t& search, const std::vector<path_point_t>& points, group_t& group, coord_t width,
                     bool add, std::vector<item_t*>& items) {
  design_t& design = search.design;
  items = pathToItems(search, pathFromPoints(points).path, group, false);
  // The width is set before the check, which so judges the tracks as they will be. A negative
  // width leaves them as they were made.
  if (width >= 0)
    for (item_t* item : items)
      if (isTrack(item->kind)) setTrackWidth(design, *item, width);
  if (!itemsAreClear(design, items, NEW_ROUTING)) {
    for (item_t* item : items) deleteItem(design, item);
    items.clear();
    return false;
  }
  // Without `add` the result is still true, and the items are handed back outside the design.
  if (add)
    for (item_t* item : items) addItemToDesign(design, *item);
  return true;
}

// --- What the next pass orders nets by ---

void addRouteCostToNet(search_t& search, const std::vector<item_t*>& items) {
  net_t& net = *search.current.net;
  const auto costOf = [&](const item_t& item) {
    if (item.kind == item_kind_t::via) return scaledViaCost(search, net, spanFraction(search, item.layers));
    if (!isStraightTrack(item.kind)) return 0;
    const line_t line = itemEndPoints(item);
    return distanceCost(search, line.start, line.end, item.layers.low).value_or(0);
  };
  // Each cost is divided on its own and loses its remainder: 25 and 25 with a divisor of 10 add 4,
  // not 5.
  for (const item_t* item : items)
    net.priority = addCost(net.priority, costOf(*item) / std::max(search.settings.routeCostDivisor, 1));
}

namespace {

void raisePriority(net_t& net, int32_t by) {
  net.priority = addCost(net.priority, by);
  net.failed = true;
}

bool markConflictsOf(search_t& search, item_part_t& part) {
  const int divisor = std::max(search.settings.conflictCostDivisor, 1);
  bool hasConflict = false, isMarked = false;
  forEachConflict(search.design, part, [&](const item_t& other) {
    const crossing_t crossing = conflictPrice(search, other);
    if (crossing.level <= 1) {  // that net is routed anew anyway
      // Such a crossing leaves no mark and raises no priority; it counts as a conflict only while
      // the errors option is off.
      hasConflict |= !search.design.options.errors;
      return false;
    }
    hasConflict = isMarked = true;
    // The current net is raised by the price of this crossing, so a route with several conflicts
    // adds up.
    raisePriority(*search.current.net, crossing.price / divisor);
    net_t* net = other.net();
    // The other net is raised only if it is free and the item in the way is not fixed or held.
    if (net && net->fixState == net_fix_t::free && !isFixedOrHeld(other)) {
      raisePriority(*net, search.costs.errorCost / divisor);
      if (net->selected) search.run.crossed.insert(net);
    }
    return false;
  });
  if (!isMarked) return hasConflict;
  // A master part stands for its whole item; any other part is marked alone.
  if (part.master)
    setItemErrorMark(search.design, *part.item, true);
  else
    part.errorMark = true;
  return hasConflict;
}

}  // namespace

bool markRouteConflicts(search_t& search, const std::vector<item_t*>& items, item_part_t* endA,
                        item_part_t* endB) {
  bool hasConflict = false;
  // With |= the call is made even after a conflict was found; a short-circuit would leave later
  // items unmarked.
  for (item_t* item : items) hasConflict |= markConflictsOf(search, *item);
  for (item_part_t* end : {endA, endB})
    if (end) hasConflict |= markConflictsOf(search, *end);
  return hasConflict;
}

}  // namespace kavit
