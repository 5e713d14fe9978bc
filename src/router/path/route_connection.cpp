#include "router/path/route_connection.h"

#include "checks/clearance_check.h"
#include "design/editing/delete_item.h"
#include "design/editing/insert_path.h"
#include "design/editing/unroute.h"
#include "design/records/pad_shapes.h"
#include "push/push_engine.h"
#include "router/path/pad_entry.h"
#include "router/path/path_cleanup.h"
#include "router/path/path_items.h"
#include "router/path/search_route.h"
#include "router/search/search.h"
#include "router/search/targets.h"

namespace kavit {

namespace {

struct path_end_t {
  point_t at;
  int layer = 0;  // 0 for a via
};
path_end_t sourceEnd(const path_t& path) {
  const path_record_t& last = path.back();
  return last.kind == path_record_t::via ? path_end_t{last.position}
                                         : path_end_t{last.edge.start, last.layer};
}
path_end_t targetEnd(const path_t& path) {
  const path_record_t& first = path.front();
  return first.kind == path_record_t::via ? path_end_t{first.position}
                                          : path_end_t{first.edge.end, first.layer};
}

// The marker of a net with a pin order follows the connection that it stands for.
void moveOrderMarker(search_t& search, const std::vector<item_t*>& removed) {
  item_t*& marker = search.run.pinOrderMarker;
  if (!marker) return;
  for (item_t* item : removed) {
    item_t* now = resolveReplacedItem(item);
    if (!now || now->kind != item_kind_t::connection) continue;
    marker = now;
    return;
  }
}

void deleteRoute(search_t& search, std::vector<item_t*>& items) {
  unrouteItems(search.design, items);
  moveOrderMarker(search, items);
  items.clear();
}

// Puts the items into the net, and makes room for them where that is allowed.
route_result_t insertRoute(search_t& search, const found_route_t& found, std::vector<item_t*>& items) {
  design_t& design = search.design;
  item_t &source = *found.source->item, &target = *found.target->item;
  const path_end_t from = sourceEnd(found.path), to = targetEnd(found.path);
  item_part_t* sourcePart = addPadLayerPart(design, source, from.layer);
  item_part_t* targetPart = addPadLayerPart(design, target, to.layer);

  const tool_options_t& options = design.options;
  const auto hasConflicts = [&] { return markRouteConflicts(search, items, sourcePart, targetPart); };
  if (!options.errors && !options.pushing && hasConflicts()) {
    // Not in the net yet: nothing else has changed.
    for (item_t* item : items) deleteItem(design, item);
    items.clear();
    syncItemLayerParts(design, source);
    syncItemLayerParts(design, target);
    return route_result_t::retry;
  }

  insertPathItems(design, source, target, from.at, to.at, items);
  const auto push = [&] { pushAroundRoute(search.push, items, sourcePart, targetPart); };
  if (found.result == route_result_t::withConflicts) push();
  if (hasConflicts()) push();
  if (!options.smoothing && options.angle != 90) tidyRouteCorners(search, items);
  if (!hasConflicts()) return route_result_t::routed;
  if (options.errors) return route_result_t::withConflicts;
  deleteRoute(search, items);
  return route_result_t::retry;
}

}  // namespace

route_result_t routeConnection(search_t& search, group_t& source, int effortMode,
                               std::vector<item_t*>& newItems) {
  design_t& design = search.design;
  const deferred_delete_t deferred(design);
  newItems.clear();
  if (!collectTargets(search)) return route_result_t::givenUp;
  found_route_t found = searchRoute(search, source, effortMode);
  route_result_t result = found.result;
  if (result == route_result_t::exhausted && effortMode < HIGHEST_EFFORT_MODE) result = route_result_t::retry;
  if (!found.path.empty()) {
    simplifyPath(found.path);
    if (!design.options.contour)
      adjustPadEntries(search, found.path, *found.source->item, *found.target->item);
    newItems = pathToItems(search, found.path, source, true);
    result = insertRoute(search, found, newItems);
    addRouteCostToNet(search, newItems);
  }
  clearTargets(search);
  return result;
}

}  // namespace kavit
