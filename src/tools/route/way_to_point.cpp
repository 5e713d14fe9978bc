#include "tools/route/way_to_point.h"

#include <algorithm>
#include <utility>

#include "design/connectivity/groups.h"
#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/path/pad_entry.h"
#include "router/path/path_cleanup.h"
#include "router/path/path_items.h"
#include "router/path/search_route.h"
#include "router/router.h"
#include "router/search/best_first_search.h"
#include "router/search/closed_sides.h"
#include "router/search/targets.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

constexpr int NODE_BUDGET = 16000;

// A group of one junction for the search to start from. It never joins the net's tree.
class lone_source_t {
 public:
  lone_source_t(design_t& design, net_t& net, point_t at) : design_(design), group_(*newGroup(net)) {
    group_.root = createJunction(design, &group_, at, design.layers.current());
    group_.state = group_state_t::source;
    group_.count = 1;
  }
  lone_source_t(const lone_source_t&) = delete;
  lone_source_t& operator=(const lone_source_t&) = delete;
  ~lone_source_t() {
    deleteItem(design_, group_.root);
    freeGroup(&group_);
  }

  group_t& group() const { return group_; }

 private:
  design_t& design_;
  group_t& group_;
};

// A search ends at any copper of a group that waits, and is stopped by all other. So the item is a group of
// its own meanwhile, and what of its net would bar the way to it is off the board: tracks, and the pad or via
// in which a junction lies.
class lone_target_t {
 public:
  lone_target_t(design_t& design, item_t& item)
      : design_(design), item_(item), realGroup_(std::exchange(item.group, newGroup(*item.net()))) {
    item.group->root = &item;
    item.group->state = group_state_t::pending;
    const box_t near = grownBox(item.box, design.rules.minimumTrackPitch + design.rules.trackGrid);
    const point_t at = boxCentre(item.box);
    design.tree.visit(near, item.layers, [&](item_part_t& part) {
      const bool isInTheWay = isTrack(part.kind)
                                  ? part.master
                                  : isPadKind(part.kind) && !isPadKind(item.kind) && pointInBox(at, part.box);
      if (isInTheWay && part.item->group == realGroup_ && std::ranges::count(hidden_, part.item) == 0)
        hidden_.push_back(part.item);
      return false;
    });
    for (item_t* other : hidden_) removeItemFromDesign(design, *other);
  }
  lone_target_t(const lone_target_t&) = delete;
  lone_target_t& operator=(const lone_target_t&) = delete;
  ~lone_target_t() {
    freeGroup(std::exchange(item_.group, realGroup_));
    for (item_t* other : hidden_) addItemToDesign(design_, *other);
  }

 private:
  design_t& design_;
  item_t& item_;
  group_t* realGroup_;
  std::vector<item_t*> hidden_;
};

// From the point to the item, so that its records run from the item to the point, each of them backwards.
path_t searchFromPoint(router_t& router, item_t& item, point_t point) {
  const lone_source_t source(router.design, *item.net(), point);
  const lone_target_t target(router.design, item);
  const scoped_value_t onlyTarget(router.search.specialTarget, &item);
  const scoped_value_t budget(router.search.nodeBudget, NODE_BUDGET);
  const closed_sides_t closed(router.search);
  if (!collectTargets(router.search)) return {};
  path_t path = searchRoute(router.search, source.group(), effortModeOf(router.design.options.effort)).path;
  if (!path.empty()) {
    simplifyPath(path);
    if (!router.design.options.contour) adjustPadEntries(router.search, path, *source.group().root, item);
  }
  clearTargets(router.search);
  return path;
}

// A junction has no copper, and a search easily misses it: a track from there onto the grid stands in for it
// first. It has no length where the junction is on the grid.
path_t searchToItem(router_t& router, item_t& item, point_t point) {
  if (item.kind != item_kind_t::junction) return searchFromPoint(router, item, point);
  design_t& design = router.design;
  const point_t at = referencePoint(item), onGrid = nearGridPoint(at, design.rules.trackGrid);
  const layer_t layer = item.layers.low;
  const coord_t width = netTrackWidth(design, *item.net(), layer, design.options.widthType);
  item_t* standIn = createTrack(design, item.group, {at, onGrid}, width, layer, fix_state_t::held);
  addItemToDesign(design, *standIn);
  path_t path = searchFromPoint(router, *standIn, point);
  deleteItem(design, standIn);
  const auto endOf = [](const path_record_t& record) {
    return record.kind == path_record_t::via ? record.position : record.edge.end;
  };
  if (!path.empty() && at != onGrid && endOf(path.front()) == onGrid)
    path.insert(path.begin(), path_record_t::trackOf({onGrid, at}, layer));
  // Where not even that was reached, a second search would only double the time until the step fails.
  return path.empty() || endOf(path.front()) == at ? path : searchFromPoint(router, item, point);
}

}  // namespace

std::vector<item_t*> findWayToPoint(router_t& router, item_t& from, point_t to) {
  makeCurrentRouteNet(router.search, *from.net());
  path_t path = searchToItem(router, from, to);
  if (path.empty()) return {};
  // Junctions and vias are never attached to each other: a track without length lies between them until
  // tidied.
  if (path.front().kind == path_record_t::via) {
    const point_t at = referencePoint(from);
    const layer_span_t change = path.front().layers;
    path.insert(path.begin(), path_record_t::trackOf(
                                  {at, at}, from.layers.contains(change.low) ? change.low : change.high));
  }
  std::vector<item_t*> items = pathToItems(router.search, path, *from.group, false);
  std::ranges::reverse(items);
  return items;
}

}  // namespace kavit
