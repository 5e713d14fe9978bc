/*
 * Takes one way from the search to copper in the current net, and joins groups of that net which
 * merely touch. routeConnection searches, reshapes the path in a fixed order, makes items of it
 * and lets route_insertion_t decide whether they enter the net or are deleted. joinWhatTouches
 * skips the grid search: it takes links from findShortLink and puts them in through the same
 * class. Both steer by the state of the groups, which tells the searches where to start and what
 * counts as a target.
 */
#include "router/path/route_connection.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "checks/order_guard.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/editing/insert_path.h"
#include "design/editing/way_back.h"
#include "design/ratsnest/connections.h"
#include "design/records/pad_shapes.h"
#include "design/records/via_spans.h"
#include "push/push_engine.h"
#include "router/path/pad_entry.h"
#include "router/path/path_cleanup.h"
#include "router/path/path_items.h"
#include "router/path/search_route.h"
#include "router/path/short_link.h"
#include "router/search/search.h"
#include "router/search/targets.h"

namespace kavit {

namespace {

struct path_end_t {
  point_t at;
  int layer = 0;  // 0 for a via
};
// A path lists its records from the target to the source, while each track's edge runs from the
// source's side to the target's. So the source end is the start of the last record, and the target
// end is the end of the first. The path must not be empty.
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

// A way does not begin on a plane. Where one of its vias stands on a plane of the source all the same, what
// leads from there back to a pin is a loop.
void beginAtPlane(const design_t& design, const group_t& source, found_route_t& found) {
  const auto standsOnPlane = [&](const path_record_t& record) {
    if (record.kind != path_record_t::via) return false;
    const point_t at = record.position;
    const layer_span_t span = singleViaSpan(design, record.layers.low, record.layers.high);
    return design.tree.visit({at, at}, span, [&](const item_part_t& part) {
      if (part.item->group != &source || !isCopperArea(part.kind) || !pointInCopper(at, *part.item))
        return false;
      // The route now starts at this copper area. route_insertion_t takes its source item from
      // here, so this has to agree with the path that is cut below.
      found.source = part.item;
      return true;
    });
  };
  // The via nearest the target comes first and ends the search. It stays as the new last record:
  // of track, via, track, via with both vias on the plane, the first track and the first via
  // remain.
  const auto via = std::ranges::find_if(found.path, standsOnPlane);
  if (via != found.path.end()) found.path.erase(via + 1, found.path.end());
}

// Carries the items of one route until they are in the net or gone. It works on the caller's own
// list, so what run or join leaves in it is what the caller gets.
class route_insertion_t {
 public:
  route_insertion_t(search_t& search, const found_route_t& found, std::vector<item_t*>& items)
      : search_(search),
        design_(search.design),
        found_(found),
        items_(items),
        source_(*found.source->item),
        target_(*found.target->item),
        from_(sourceEnd(found.path)),
        to_(targetEnd(found.path)),
        sourcePart_(addPadLayerPart(design_, source_, from_.layer)),
        targetPart_(addPadLayerPart(design_, target_, to_.layer)) {}

  // Puts the items into the net, and makes room for them where that is allowed. A route that may not stay
  // leaves everything as it was.
  route_result_t run() {
    // With errors allowed the route goes in first and stays in; the last check merely chooses
    // which result is reported.
    if (design_.options.errors) {
      insert();
      makeRoom();
      tidyCorners();
      return hasConflicts() ? route_result_t::withConflicts : route_result_t::routed;
    }
    // What is clear now stays so: errors of older copper that it joins are not its own.
    if (!hasConflicts()) {
      insert();
      tidyCorners();
      return route_result_t::routed;
    }
    // When insertWithPush fails it has put the list back to items outside the net, which is what
    // leave needs.
    if (design_.options.pushing && insertWithPush()) return route_result_t::routed;
    leave();
    return route_result_t::retry;
  }

  // The same for a joint between older copper, of which nothing may go.
  bool join() {
    if (hasConflicts()) return leave(), false;
    joinGroupsBy(design_, source_, target_, from_.at, to_.at, items_);
    return true;
  }

 private:
  bool hasConflicts() { return markRouteConflicts(search_, items_, sourcePart_, targetPart_); }

  void insert() { insertPathItems(design_, source_, target_, from_.at, to_.at, items_); }

  void push() {
    // Where changeWithoutShortCuts returns false, the list goes back to the items from before the
    // push, so that later steps go on with these.
    const std::vector<item_t*> route = items_;
    if (!changeWithoutShortCuts(design_, {search_.current.net},
                                [&] { pushAroundRoute(search_.push, items_, sourcePart_, targetPart_); }))
      items_ = route;
  }
  // Two pushes at most: one straight away where the search reported a way with conflicts, and one
  // where the check still finds some after that.
  void makeRoom() {
    if (!design_.options.pushing) return;
    if (found_.result == route_result_t::withConflicts) push();
    if (hasConflicts()) push();
  }

  void tidyCorners() {
    if (!design_.options.smoothing && design_.options.angle != 90) tidyRouteCorners(search_, items_);
  }

  // Tries the route on the real design. The way back has to be opened, and told of the net, before
  // insert changes anything; after a failure both design and list are as they were.
  bool insertWithPush() {
    way_back_t wayBack(design_);
    wayBack.netChanging(*search_.current.net);
    const std::vector<item_t*> route = items_;
    insert();
    makeRoom();
    tidyCorners();
    if (!hasConflicts()) return true;
    wayBack.take();
    items_ = route;
    return false;
  }

  // The items are not in the net.
  void leave() {
    // The pointers are dropped as soon as the items are deleted. Both end items are then synced,
    // as the constructor asked for parts on the layers where the route would have met them.
    for (item_t* item : items_) removeAndDeleteItem(design_, item);
    items_.clear();
    syncItemLayerParts(design_, source_);
    syncItemLayerParts(design_, target_);
  }

  // Members are initialised in the order of declaration: design_, source_, target_, from_ and to_
  // have to stand before the two parts, which are made from them.
  search_t& search_;
  design_t& design_;
  const found_route_t& found_;
  std::vector<item_t*>& items_;
  item_t &source_, &target_;
  path_end_t from_, to_;
  item_part_t *sourcePart_, *targetPart_;
};

}  // namespace

route_result_t routeConnection(search_t& search, group_t& source, int effortMode,
                               std::vector<item_t*>& newItems) {
  design_t& design = search.design;
  const deferred_delete_t deferred(design);
  newItems.clear();
  if (!collectTargets(search)) return route_result_t::givenUp;
  found_route_t found = searchRoute(search, source, effortMode);
  route_result_t result = found.result;
  // Exhausted is a last word at the highest effort mode alone; below it the connection may be
  // tried again with more effort.
  if (result == route_result_t::exhausted && effortMode < HIGHEST_EFFORT_MODE) result = route_result_t::retry;
  if (!found.path.empty()) {
    // The order matters: beginAtPlane may replace found.source, which both pad steps read, and
    // items are made once the path has its final shape.
    simplifyPath(found.path);
    if (!source.net->ordered) beginAtPlane(design, source, found);
    if (!design.options.contour)
      adjustPadEntries(search, found.path, *found.source->item, *found.target->item);
    turnWithinPads(search, found.path, *found.source->item, *found.target->item);
    newItems = pathToItems(search, found.path, source, true);
    result = route_insertion_t(search, found, newItems).run();
    addRouteCostToNet(search, newItems);
  }
  clearTargets(search);
  return result;
}

void joinWhatTouches(search_t& search, const std::function<void(const std::vector<item_t*>&)>& joined) {
  net_t& net = *search.current.net;
  bool hasJoined = false;
  // The others find the largest group, which may have thousands of items.
  group_t* largest = nullptr;
  // A group has to be strictly larger to take over, so the first of equals wins and one without
  // items is not chosen.
  size_t most = 0;
  for (group_t* group = net.groups; group; group = group->next) {
    group->state = group_state_t::pending;
    const size_t size = itemsOf(*group).size();
    if (size <= most) continue;
    largest = group;
    most = size;
  }
  for (group_t* source = net.groups; source; source = source->next) {
    if (source == largest) continue;
    source->state = group_state_t::source;
    while (source != largest) {
      const std::optional<found_route_t> link = findShortLink(search, *source, link_gap_t::none);
      if (!link) break;
      // Read before the joint, which may change the group that the target belongs to.
      const bool reachesLargest = link->target->item->group == largest;
      std::vector<item_t*> items = pathToItems(search, link->path, *source, true);
      // The same link would be found again after a refusal, so this group is given up instead of
      // looping for ever.
      if (!route_insertion_t(search, *link, items).join()) break;
      // With groups A, B and C of 3, 500 and 2 items, B is the largest. Once A joins it, A stands
      // for both, its own loop ends, and C finds A.
      if (reachesLargest) largest = source;
      hasJoined = true;
      joined(items);
    }
    // The largest has to be pending for the groups after it to find it; a group that is done with
    // no longer counts as a target.
    source->state = source == largest ? group_state_t::pending : group_state_t::idle;
  }
  if (largest) largest->state = group_state_t::idle;
  if (hasJoined) refreshNetConnections(search.design, net);
}

}  // namespace kavit
