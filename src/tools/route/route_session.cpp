/*
 * Runs the common life of a route by hand, from begin, which opens the push records, the message
 * name and the undo bracket, to leave, which closes the route for keep and takeBack alike. In
 * between, the tail is taken up or settled at each step. Two push records run side by side: one is
 * renewed with the tail, the other lasts for the whole session. hasFixed_ carries the outcome and
 * helps to decide at the end whether the undo step stays.
 */
#include "tools/route/route_session.h"

#include <algorithm>
#include <utility>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "design/ratsnest/connections.h"
#include "design/records/pad_shapes.h"
#include "router/router.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"
#include "tools/drag/track_ends.h"
#include "tools/route/leg_aim.h"
#include "tools/route/route_push.h"
#include "tools/route/route_start.h"
#include "undo/undo_brackets.h"

namespace kavit {

route_session_t::route_session_t(router_t& router, undo_brackets_t& undo, std::string name)
    : tool_session_t(router.design), router_(router), undo_(undo), name_(std::move(name)) {}

overlay_t route_session_t::overlay() const {
  overlay_t overlay;
  overlay.followsCursor = followsCursor_;
  if (const item_t* connection = tail_.connection()) overlay.delayItem = design_.store.handle(connection);
  return overlay;
}

void route_session_t::begin(net_t& net) {
  activate();
  net_ = &net;
  hasFixed_ = false;
  allPushed_.emplace(design_, net);
  pushed_.emplace(design_, net);
  userInterface().pushOperationName(netOperationName(name_, &net));
  undo_.begin(name_);
  tellNetChanging(design_, net);
  makeCurrentRouteNet(router_.search, net);
}

// The tail goes first, as the pushed items return to places that it may occupy. The record is used
// up by that, so a fresh one is made for the next tail.
void route_session_t::takeUpTail() {
  tail_.discard();
  if (pushed_->count() == 0) return;
  // The start object may have got its copper on this layer only for the tail.
  if (item_t* start = tail_.start()) syncItemLayerParts(design_, *start);
  pushed_->takeBack();
  pushed_.emplace(design_, *net_);
}

void route_session_t::keepPushed() {
  // While nothing is fixed, the tail's record must stay, or the next takeUpTail could not bring
  // back what this tail pushed aside.
  if (!hasFixed_) return;
  allPushed_->takeBackWhereClear();  // a way back may have taken up what they made room for
  pushed_.emplace(design_, *net_);
}

void route_session_t::finishMove() {
  const scoped_value_t follows(followsCursor_, true);
  finishStep();
}

void route_session_t::settleTail() {
  endsOnItself_ = false;
  const std::vector<item_t*> joints = tail_.joints();
  const auto hasNoRoom = [&](item_t* item) {
    return std::ranges::any_of(joints, [&](item_t* joint) {
      const int layer = joint->layers.low;
      return layerPartNeeded(design_, *item, layer) && itemsConnected(design_, *item, *joint) &&
             !makeRoomOnLayer(router_.push, *item, layer);
    });
  };
  // The test itself may add copper and push, item by item, until one has no room. Taking up the
  // tail then brings back what was pushed for the items before it.
  if (std::ranges::any_of(itemsOf(*net_), hasNoRoom)) takeUpTail();
  // Read before settle empties the tail. With an empty tail, end() is the start object, so nothing
  // counts as fixed.
  hasFixed_ |= tail_.end() != tail_.start();
  tail_.settle();
}

bool route_session_t::aimsAtGoal(bool onItsLayer) {
  const item_t& end = *tail_.end();
  const item_t* open = tail_.connection();
  const item_t* far = open ? contactBeyond(*open, end) : nullptr;
  return std::ranges::any_of(itemsOf(*net_), [&](item_t* item) {
    const bool counts =
        onItsLayer || isPadKind(item->kind) || (far && contactSide(*item, *far) != NOT_ATTACHED);
    return counts && pointInBox(aimedAt_, item->box) && isRouteGoal(tail_, *item) &&
           layerSpansOverlap(*item, end) == onItsLayer && pointItemDistance(aimedAt_, *item) <= 0;
  });
}

bool route_session_t::joinReached() {
  item_t& start = *tail_.start();
  // Making room comes last among the tests because it can change the board, so it is tried only
  // for a goal that already touches the start object.
  for (item_t* item : itemsOf(*net_)) {
    if (!isRouteGoal(tail_, *item) || !itemsConnected(design_, *item, start) ||
        !makeRoomOnLayer(router_.push, *item, design_.layers.current()))
      continue;
    // Compared before join, which makes one group of the two. Afterwards each joined track would
    // look like one that the route was joined to already.
    endsOnItself_ = isTrack(item->kind) && item->group == start.group;
    tail_.join(*item);
    return hasFixed_ = true;
  }
  return false;
}

bool route_session_t::resumeAt(point_t at) {
  if (!endsOnItself_) return false;
  for (item_t* item : itemsOf(*net_)) {
    if (!isTrack(item->kind) || !item->layers.contains(design_.layers.current()) ||
        pointItemDistance(at, *item) > 0)
      continue;
    // This may split the track and change the items of the net, so the loop must not go on after
    // it.
    tail_.resumeAt(makeStartObject(design_, *item, at));
    return true;
  }
  return false;
}

namespace {

// Looks one step past both ends of the connection: the ends themselves are not tested, only what
// is attached to them.
bool leadsToPlane(const item_t* connection) {
  const auto isPlane = [](const item_t& item, contact_side_t) {
    return item.kind == item_kind_t::power_plane;
  };
  return connection && forEachContact(*connection, [&](const item_t& end, contact_side_t) {
           return forEachContact(end, isPlane);
         });
}

}  // namespace

void route_session_t::leave() {
  // First, as it still needs the push record, the net and the start object, all of which are
  // cleared below.
  takeUpTail();
  pushed_.reset();
  allPushed_.reset();
  if (item_t* start = tail_.start()) {
    item_t* track = soleAttachedTrack(*start);
    const item_t* from = track ? followTrack(*track, contactSide(*start, *track)) : nullptr;
    std::vector<item_t*> ends{start};
    // Nobody could see a track that ends in the pad from which it comes.
    if (from && isPadKind(from->kind) && pointItemDistance(referencePoint(*start), *from) <= 0)
      tidyItems(design_, ends, true);
    else
      tidyJunction(design_, *start, true);
  }
  tidyUp();
  // It is as near to the end of the route as it was to the pad.
  if (hasFixed_ && leadsToPlane(tail_.connection())) refreshNetConnections(design_, *net_);
  syncNetLayerParts(design_, *net_);
  tail_.startAt(nullptr);
  tail_.setConnection(nullptr);
  net_ = nullptr;
  userInterface().popOperationName();
}

void route_session_t::keep() {
  leave();
  // leave() has run, so the tail is off the board when this is decided. If nothing was fixed but
  // changes remain, such as a track split for the start junction, they are cancelled.
  hasFixed_ || !undo_.store().hasChanges() ? undo_.end(name_) : undo_.cancel(name_);
}

void route_session_t::takeBack() {
  leave();
  undo_.cancel(name_);
}

}  // namespace kavit
