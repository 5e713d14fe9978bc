/*
 * Lays a new way from the start object to the cursor at every mouse step. doRtp chooses a target,
 * takes up the last tail and has routeTo search and lay the next one; fixRtp settles it and joins
 * it to the far end once that is reached. busy_ keeps calls that arrive during a step from
 * touching the tail. foundNoWay_ and aimedAt_ carry the result of the last step to obstacle().
 * After a join there is no start object, and further steps do nothing until a new start.
 */
#include "tools/route/semi_auto_route.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/interaction/pick_item.h"
#include "design/interaction/selection.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "push/narrow_ends.h"
#include "router/router.h"
#include "router/search/crossing_prices.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"
#include "runtime/text/formatted.h"
#include "tools/drag/track_ends.h"
#include "tools/route/route_push.h"
#include "tools/route/way_to_point.h"

namespace kavit {

namespace {

constexpr coord_t JUNCTION_REACH = 63500;  // 25 thou: a junction has no copper to point at

item_t& pickedEnd(const item_t& connection, point_t point, int layer) {
  item_t &first = *connection.start.first(), &second = *connection.end.first();
  const coord_t toFirst = pointDistance(point, referencePoint(first));
  const coord_t toSecond = pointDistance(point, referencePoint(second));
  // At equal distances only the first end is tested for the layer; the second is taken without a
  // test.
  if (toFirst == toSecond) return first.layers.contains(layer) ? first : second;
  return toFirst < toSecond ? first : second;
}

}  // namespace

bool semi_auto_route_t::startRtp(point_t point, bool keepSelection) {
  if (busy_) return false;
  // Ended before the pick, because a tool that ends can still change connections, and one picked
  // earlier might be gone.
  endActiveTool(design_);
  item_t* connection = pickNearestItem(design_, point, {item_kind_t::connection}).item;
  if (!connection) return false;
  selectObject(design_, *connection, keepSelection);
  if (!connection->selected) return false;
  begin(*connection->net());
  tail_.setConnection(connection);
  tail_.startAt(&pickedEnd(*connection, point, design_.layers.current()));
  setPassCosts(router_.costs, router_.settings, router_.design, 0, 0);
  finishStep();
  return true;
}

// Needs both a connection and a start object, so callers test for these first. The connection
// moves with the end of the tail, so the answer holds with and without one.
item_t& semi_auto_route_t::farItem() const {
  return *contactBeyond(*tail_.connection(), *tail_.end());
}

// --- Following the cursor ---

bool semi_auto_route_t::isOnOtherNet(point_t cursor) const {
  const int layer = design_.layers.current();
  return design_.tree.visit({cursor, cursor}, spanOf(layer, layer), [&](const item_part_t& part) {
    return part.selfContained && part.item->net() != net() &&
           itemBlocksRoute(router_.search, part, item_kind_t::x_track);
  });
}

bool semi_auto_route_t::isAtFarEnd(point_t point) const {
  const item_t& far = farItem();
  return pointInBox(point, far.kind == item_kind_t::junction ? grownBox(far.box, JUNCTION_REACH) : far.box);
}

bool semi_auto_route_t::farEndIsOnLayer() const {
  return itemRoutableOnLayer(design_, farItem(), design_.layers.current());
}

bool semi_auto_route_t::routeTo(point_t target) {
  item_t& start = *tail_.start();
  const std::vector<item_t*> way = findWayToPoint(router_, start, target);
  if (way.empty()) return false;
  const auto hasRoom = [&] {
    // Runs inside pushOtherNets: if the way is still too close to something after the pushing,
    // false is returned and the pushed items go back.
    for (item_t* item : way)
      if (!itemIsClear(design_, *item)) pushAwayFromNewItem(router_.push, *item);
    return design_.options.errors || itemsAreClear(design_, way, NEW_ROUTING);
  };
  if (makeRoomOnLayer(router_.push, start, way.front()->layers.low) &&
      pushOtherNets(design_, *net(), hasRoom)) {
    tail_.extend(way, target);
    return true;
  }
  // The way never got onto the board, so its items belong to nobody and are deleted here.
  for (item_t* item : way) deleteItem(design_, item);
  // What was in the way did not give: there may be a way around it.
  if (!design_.options.pushing) return false;
  // The second call cannot lead to a third, as it ends at the test above with pushing off. The
  // price keeps the search from counting on pushes that will not happen. Both values return to
  // what they were afterwards.
  const scoped_value_t noPushing(design_.options.pushing, false);
  const scoped_value_t noPushPrice(router_.costs.pushCost, pass_costs_t::NEVER);
  return routeTo(target);
}

void semi_auto_route_t::doRtp(point_t cursor) {
  if (busy_ || !tail_.start() || !tail_.connection()) return;
  foundNoWay_ = isOnOtherNet(cursor);
  // Over another net the last tail stays as it is, and only the answer of obstacle() changes.
  if (foundNoWay_) return;
  aimedAt_ = cursor;
  // The far end is aimed at exactly, even off the grid, because settleAndJoin compares the two
  // points for equality.
  const point_t target = isAtFarEnd(cursor) && farEndIsOnLayer()
                             ? referencePoint(farItem())
                             : nearGridPoint(cursor, design_.rules.trackGrid);
  const item_t& end = *tail_.end();
  // Small moves cost no search: with a grid of 100, cursors at 510 and 530 both give 500, and the
  // tail stays.
  if (target == referencePoint(end) && end.layers.contains(design_.layers.current())) return;
  const scoped_value_t busy(busy_, true);
  const busy_scope_t busyCursor;
  takeUpTail();
  const item_t& start = *tail_.start();
  // Where a corner lies under a pad, the way goes on to that.
  const bool isThere = target == referencePoint(start) && (start.kind != item_kind_t::junction ||
                                                           start.layers.contains(design_.layers.current()));
  foundNoWay_ = !isThere && !routeTo(target);
  finishMove();
}

std::string semi_auto_route_t::obstacle() {
  if (!foundNoWay_) {
    const bool isOnOther = tail_.start() && tail_.connection() && isAtFarEnd(aimedAt_) && !farEndIsOnLayer();
    return isOnOther ? "On another layer: [ or ] before it" : "";
  }
  const layer_table_t& layers = design_.layers;
  return layers[layers.current()].isRouted()
             ? "No way to here"
             : formatted("No routing on layer %d: [ or ] changes it", layers.current());
}

// --- Fixing and ending ---

bool semi_auto_route_t::fixRtp() {
  if (busy_ || !tail_.start() || !tail_.connection()) return false;
  const scoped_value_t busy(busy_, true);
  const bool joins = settleAndJoin();
  // After settling, so that what made room for the fixed part is no longer brought back with the
  // next tail.
  keepPushed();
  finishStep();
  return joins;
}

bool semi_auto_route_t::settleAndJoin() {
  const kept_clear_t wideEnds(design_, *net());
  settleTail();
  // Settling can leave no start object or connection, and farItem() needs both.
  if (!tail_.start() || !tail_.connection()) return false;
  item_t& far = farItem();
  if (referencePoint(far) != referencePoint(*tail_.start()) || !farEndIsOnLayer() ||
      !makeRoomOnLayer(router_.push, far, design_.layers.current()))
    return false;
  tail_.join(far);
  return hasFixed_ = true;
}

void semi_auto_route_t::endRtp() {
  // A running step still uses the tail and the net, which end() would clear.
  if (!busy_) end();
}

}  // namespace kavit
