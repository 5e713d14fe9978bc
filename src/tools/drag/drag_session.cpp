/*
 * Drags one board item from press to release and leaves a single step to undo. The start picks an
 * item, asks whether it may move, opens the undo bracket and joins copper that merely touches. A
 * cursor step then chooses a way to drag by the kind of item and the options, mostly inside a
 * check that can take it back. The end either keeps the result, after joining and tidying it, or
 * cancels the bracket. The item is kept as a handle and looked up again, because steps and tidying
 * may replace or delete it. previous_ is the place reached and cursor_ the place wanted.
 */
#include "tools/drag/drag_session.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/interaction/pick_item.h"
#include "design/interaction/selection.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/items/wire_bonds.h"
#include "design/measuring/separation.h"
#include "design/ratsnest/connections.h"
#include "design/records/moving_items.h"
#include "design/records/statistics.h"
#include "design/settings/option_setters.h"
#include "router/passes/autoroute.h"
#include "router/path/route_connection.h"
#include "router/router.h"
#include "runtime/program/user_interface.h"
#include "tools/checked_step.h"
#include "tools/drag/choose_item.h"
#include "tools/drag/corner_legs.h"
#include "tools/drag/drag_45.h"
#include "tools/drag/drag_arc.h"
#include "tools/drag/drag_point.h"
#include "tools/drag/hairpins.h"
#include "tools/drag/move_permission.h"
#include "tools/drag/slide_segment.h"
#include "tools/drag/sliding_track.h"
#include "tools/drag/track_ends.h"
#include "tools/edit/selection_commands.h"
#include "tools/rings.h"
#include "undo/undo_brackets.h"

namespace kavit {

namespace {

constexpr const char* STEP_NAME = "Move";
constexpr const char* NO_ROOM = "No room to move it there";

// A pad's component is used without a test for null: whyNotMovable() has refused pads that have
// none before a drag begins.
std::string nameOfMove(const item_t& item) {
  const component_t* component = isPadKind(item.kind) ? asPad(item).component : nullptr;
  if (item.kind == item_kind_t::pad) return "Move Component (" + component->name() + ")";
  if (component) return "Move Bond Pad (" + component->name() + ")";
  return netOperationName(item.kind == item_kind_t::bond_pad ? "Move Bond Pad" : "Move", item.net());
}

// Pieces that are shorter than wide stay narrow when their track is widened, and do not show below its
// copper. A drag may draw them out. Returns whether there was one.
bool widenHiddenPieces(design_t& design, item_t& item, const item_t& before, coord_t width) {
  // A junction has no width to change. It passes the walk on to its other contacts, leaving out
  // the one the walk came from.
  if (item.kind == item_kind_t::junction) {
    bool found = false;
    for (item_t* next : listContacts(item))
      if (next != &before) found |= widenHiddenPieces(design, *next, item, width);
    return found;
  }
  // With a width of 200, pieces up to 100 long are widened. A longer, fixed or held one ends the
  // walk on this branch.
  if (!isTrack(item.kind) || isFixedOrHeld(item) || itemLength(item) > width / 2) return false;
  const coord_t own = asTrack(item).width;
  if (own >= width) return false;
  setTrackWidth(design, item, width);
  // Widening must not bring new errors: a piece that is not clear at the new width gets its own
  // back, and the walk stops there.
  if (!itemIsClear(design, item)) {
    setTrackWidth(design, item, own);
    return false;
  }
  // What the rest of the walk finds is not needed for the result, since this piece already counts.
  if (item_t* next = contactBeyond(item, before)) widenHiddenPieces(design, *next, item, width);
  return true;
}

// Starts at both ends of a dragged track, or of the tracks that meet at a dragged point, and
// carries the width of that track outwards. Wire bonds are left out.
bool widenHiddenPieces(design_t& design, item_t& dragged) {
  bool found = false;
  for (item_t* track : isTrack(dragged.kind) ? std::vector{&dragged} : listContacts(dragged))
    if (isTrack(track->kind) && !isWireBond(design, *track))
      for (item_t* end : listContacts(*track))
        found |= widenHiddenPieces(design, *end, *track, asTrack(*track).width);
  return found;
}

// One track at a regular angle is enough to make a junction regular. Its drag then keeps to the
// angle that is set, even if another track there is at an odd one.
bool isLaidAtOddAngles(const item_t& item) {
  if (item.kind != item_kind_t::junction) return isAtOddAngle(item);
  return !forEachContact(
      item, [](const item_t& leg, contact_side_t) { return isTrack(leg.kind) && !isAtOddAngle(leg); });
}

// The contacts are tested too, because a step moves or stretches them along with the item.
bool isInError(design_t& design, item_t& dragged) {
  const auto isCrowded = [&](item_t& item) { return isRouting(item.kind) && !itemIsClear(design, item); };
  return isCrowded(dragged) ||
         forEachContact(dragged, [&](item_t& next, contact_side_t) { return isCrowded(next); });
}

// A via or bond pad that was dropped on copper of its net is joined to it.
void joinDropped(design_t& design, item_t& item) {
  // Tracks, junctions and pads without a net are only tidied. For the rest, taking the item up and
  // putting it back is what makes the joint.
  if (!isPadKind(item.kind) || item.net()->isUnassigned()) return tidyAroundItem(design, &item);
  moving_items_t dropped(design);
  dropped.add(item);
  dropped.putBack();
}

// Joining must not add errors unless the user allows them. If it does, the joint and its tidying
// are taken back together, and the item stays where it was dropped.
void settleItem(design_t& design, item_t& item) {
  if (design.options.errors) return joinDropped(design, item);
  checked_step_t check(design);
  tellNetChanging(design, *item.net());
  joinDropped(design, item);
  if (check.madeErrors()) check.takeBack();
}

}  // namespace

drag_session_t::drag_session_t(router_t& router, undo_brackets_t& undo)
    : tool_session_t(router.design), router_(router), undo_(undo), orthogonal_(router.push) {}

item_t* drag_session_t::item() const {
  return design_.store.find(item_);
}

// Vias have a grid of their own. The track grid serves for other items, and also when nothing is
// left to drag.
coord_t drag_session_t::cursorGrid() const {
  return item() && item()->kind == item_kind_t::via ? design_.rules.viaGrid : design_.rules.trackGrid;
}

// settleComponent() also reads the floating items from here, so this has to work until component_
// is reset.
overlay_t drag_session_t::overlay() const {
  overlay_t overlay;
  overlay.delayItem = item_;
  if (component_)
    for (const auto* items : {&component_->items(), &component_->wireBonds()})
      for (const item_t* item : *items) overlay.floating.push_back(design_.store.handle(item));
  return overlay;
}

// --- Start ---

move_start_t drag_session_t::startMoveSegment(point_t cursor, std::optional<coord_t> tolerance) {
  // The running tool is ended before anything is picked, since its end may still change the board
  // that is searched next.
  endActiveTool(design_);
  tolerance_ = tolerance.value_or(design_.view->pickTolerance(design_));
  const auto [item, isNew] = chooseItem(design_, cursor, tolerance_);
  if (!item) return move_start_t::nothingThere;
  if (const std::optional<refusal_t> refusal = whyNotMovable(design_, *item)) {
    // An item that was made just for this pick is tidied away again here. No undo bracket is open
    // yet that could do it.
    if (isNew) tidyJunction(design_, *item, false);
    showRefusal(design_, *refusal);
    return move_start_t::refused;
  }
  // Both points must be set before begin(), which keeps the cursor as the grip and picks there
  // again if joining cuts the item.
  previous_ = cursor_ = cursor;
  whyUnmoved_.clear();
  // The tolerance is zero, so the hint about components is for a cursor right on a pad and not
  // just near one.
  const item_t* pad = pickNearestItem(design_, cursor, 0, {item_kind_t::pad}).item;
  leavesPad_ = pad && !design_.options.moveComponents && asPad(*pad).component;
  begin(*item);
  // begin() cancels when joining leaves nothing that may be dragged, so the state is asked for and
  // not assumed.
  return isActive() ? move_start_t::started : move_start_t::nothingThere;
}

void drag_session_t::begin(item_t& picked) {
  activate();
  userInterface().pushOperationName(nameOfMove(picked));
  // A user limit of 0 becomes 1 for the length of the drag. This has to come before the bracket
  // opens, or there would be no step to cancel.
  if (design_.options.undoLimit < 1) oneUndoStep_.emplace(design_.options.undoLimit, 1);
  undo_.begin(STEP_NAME);
  net_t& net = *picked.net();
  pushed_.emplace(design_, net);
  component_t* component = isPadKind(picked.kind) ? asPad(picked).component : nullptr;
  if (component) tellComponentChanging(design_, *component);
  tellNetChanging(design_, net);

  // A component needs the nets at all its pads joined, other items just their own. From here on
  // picked may be deleted, so the code goes on with the item that is returned.
  item_t* const item = joinLooseCopper(picked, component ? netsAt(*component) : std::vector{&net});
  if (!item) return cancel();
  item_ = design_.store.handle(item);
  // Home is noted after joining, which may have cut the item, and before a preroute is freed, so
  // that its old state can be given back.
  home_ = {item->box, isTrack(item->kind) ? asTrack(*item).edge : edge_t(), item->fixState, cursor_,
           singleTrackEnd(*item)};
  openAtStart_ = openConnectionCount(design_);
  tracksAtStart_.emplace(makeCheckpoint(net));
  isAtOddAngles_ = isLaidAtOddAngles(*item);
  if (item->kind == item_kind_t::pad) component_.emplace(design_, *component);
  if (item->fixState == fix_state_t::preroute) setObjectFixState(design_, *item, fix_state_t::unfixed);
  // The result is added to what joining found. Either kind of change makes a drag that ends at
  // home be taken back, and not kept as a step without a visible move.
  if (!component_) hasJoined_ |= widenHiddenPieces(design_, *item);
  if (!net.isUnassigned()) makeCurrentRouteNet(router_.search, net);
  design_.view->setCursorGrid(cursorGrid());
  finishStep();
}

// Returns whether there was any.
bool drag_session_t::joinLooseCopper(const std::vector<net_t*>& nets) {
  // Nets without open connections are skipped: copper that touches without being joined shows up
  // as an open connection.
  bool hasJoined = false;
  for (net_t* net : nets) {
    if (net->isUnassigned() || net->connections.empty()) continue;
    const deferred_delete_t deferred(design_);
    tellNetChanging(design_, *net);
    makeCurrentRouteNet(router_.search, *net);
    joinWhatTouches(router_.search, [&](const std::vector<item_t*>&) { hasJoined = true; });
  }
  return hasJoined;
}

// What only touches would stay behind, unseen: its connection was open before. A joint may cut the item that
// was picked in two.
item_t* drag_session_t::joinLooseCopper(item_t& picked, const std::vector<net_t*>& nets) {
  // This outer deferral keeps picked readable after joining, which may delete it. Without it the
  // test below would read an item that is gone.
  const deferred_delete_t deferred(design_);
  const box_t before = picked.box;
  hasJoined_ = joinLooseCopper(nets);
  // An unchanged box means the item was not cut. Otherwise the pick is repeated: if a track from 0
  // to 100 is cut at 40 and the cursor is at 70, the part from 40 to 100 is dragged. A part of
  // another net, or one that may not move, is turned down.
  if (!isDeleted(picked) && picked.box == before) return &picked;
  item_t* part = chooseItem(design_, cursor_, tolerance_).item;
  return part && part->net() == nets.front() && !whyNotMovable(design_, *part) ? part : nullptr;
}

// --- Steps ---

// How far a wire reaches does not show, unlike what tracks and vias run into.
std::string drag_session_t::obstacle() const {
  if (component_) return component_->obstacle();
  // A lag of one grid step is normal and is not reported. With a grid of 25, a bond pad 25 behind
  // on its worse axis gives no message, and one 26 behind does.
  const point_t behind = pointDelta(previous_, cursor_);
  const bool stays = std::max(std::abs(behind.x), std::abs(behind.y)) > cursorGrid();
  if (!stays || !item() || item()->kind != item_kind_t::bond_pad) return {};
  return "No room there, or its wire would be too long";
}

std::string drag_session_t::remark() const {
  if (component_) return component_->remark();
  return leavesPad_ ? "Moves only the track: Drag components is off" : "";
}

void drag_session_t::doMoveSegment(point_t cursor) {
  if (!item()) return;
  const busy_scope_t busy;
  cursor_ = cursor;
  const drag_step_t done = checkedStep(*item(), cursor);
  // The reason is set before cancelling, because takeBack() leaves it as it is and the user can
  // still be told.
  if (done.outcome == drag_outcome_t::cancel) {
    whyUnmoved_ = NO_ROOM;
    return cancel();
  }
  // The step may go on with another item, such as a new corner, or with none. previous_ takes the
  // point that was reached and not the cursor, so the way that is still missing is tried again in
  // the next step.
  item_ = done.item ? design_.store.handle(done.item) : item_handle_t{};
  previous_ = done.point;
  finishStep();
}

// Components and bond pads push nothing, and are checked where they would land.
drag_step_t drag_session_t::checkedStep(item_t& item, point_t cursor) {
  if (design_.options.errors || component_ || item.kind == item_kind_t::bond_pad) return step(item, cursor);
  // This is asked before the step, because it decides what the step may leave behind.
  const bool wasInError = isInError(design_, item);
  if (wasInError)
    if (const std::optional<drag_step_t> done = stepOutOfErrors(item, cursor)) return *done;
  checked_step_t check(design_);
  tellNetChanging(design_, *item.net());
  // A cancel ends the whole drag only if the item was clear before. If it was in error, just this
  // step is taken back and the drag lives on. Any other outcome is kept when it made no errors.
  const drag_step_t done = step(item, cursor);
  // On its way out of an error it may still be in one.
  if (done.outcome == drag_outcome_t::cancel ? !wasInError : !check.madeErrors()) return done;
  check.takeBack();
  return {drag_outcome_t::stays, &item, previous_};
}

// What it lies on already must not hold it: it goes past that to wherever it has fewer errors.
std::optional<drag_step_t> drag_session_t::stepOutOfErrors(item_t& item, point_t cursor) {
  // Errors are allowed and pushing is off for this one try, and both options return to their old
  // values on the way out. Unless the item moved and errors were mended, the try is undone and the
  // usual checked step follows.
  const scoped_value_t anywhere(design_.options.errors, true), alone(design_.options.pushing, false);
  checked_step_t check(design_);
  tellNetChanging(design_, *item.net());
  const drag_step_t done = step(item, cursor);
  if (done.outcome == drag_outcome_t::moved && check.mendedErrors()) return done;
  check.takeBack();
  return std::nullopt;
}

// The slide itself is the same either way. With both options on, it runs under its own operation
// name and with redrawing paused, both of which end with the step.
drag_step_t drag_session_t::stepSliding(item_t& item, point_t cursor) {
  if (!design_.options.slide || !design_.options.lockGraphics)
    return slideSegment(design_, item, previous_, cursor);
  const operation_name_t name("pushing");
  const redraw_pause_t pause;
  return slideSegment(design_, item, previous_, cursor);
}

// Declines where nothing is to be curved.
drag_step_t drag_session_t::stepCurved(item_t& item, point_t cursor) {
  // An arc is dragged as a fillet whatever the option says. A track whose fillet declines is bent
  // instead, while a point hands the decline on to step().
  const bool isArc = item.kind == item_kind_t::curved_track;
  if (!isArc && !design_.options.curvedRoutes) return {drag_outcome_t::declined, &item, previous_};
  const drag_step_t step = dragFillet(design_, item, previous_, cursor);
  if (step.outcome != drag_outcome_t::declined || !isTrack(item.kind)) return step;
  return bendTrack(design_, item, previous_, cursor);
}

// The odd angle is noted once in begin(), so a drag does not change its manner when a step turns
// the tracks.
bool drag_session_t::isFree() const {
  return isAtOddAngles_ || design_.options.angle == 0;
}

// The orthogonal move leads a corner by its tracks at right angles only: where none takes it along, it slides
// beside the others.
drag_step_t drag_session_t::stepPoint(item_t& item, point_t cursor) {
  const auto hasLeg = [&](bool (*is)(const item_t&)) {
    return forEachContact(item, [is](const item_t& leg, contact_side_t) { return is(leg); });
  };
  const auto slide = [&] { return dragCorner45(design_, item, previous_, cursor); };
  const bool isCorner = item.kind == item_kind_t::junction;
  // Sliding comes first for a corner under the 45 degree option if no track there is at an odd
  // angle. The orthogonal move gets the step when that declines.
  const bool slidesFirst = isCorner && design_.options.angle == 45 && !hasLeg(isAtOddAngle);
  if (slidesFirst)
    if (const drag_step_t step = slide(); step.outcome != drag_outcome_t::declined) return step;
  const drag_step_t step = orthogonal_.step(item, previous_, cursor);
  // Sliding is the second choice only where it was not the first. Under a 90 degree option, a
  // corner between an x track and a diagonal that the orthogonal move leaves in place slides here.
  const bool isLeft = step.outcome == drag_outcome_t::stays && isCorner && !slidesFirst;
  return isLeft && (hasLeg(isAtOddAngle) || hasLeg(isDiagonalTrack)) ? slide() : step;
}

// The ways are asked in a fixed order, and one that declines hands the step to the next. A dragged
// component comes before all else, and bond pads before curves.
drag_step_t drag_session_t::step(item_t& item, point_t cursor) {
  if (component_) return component_->step(item, previous_, cursor);
  if (item.kind == item_kind_t::bond_pad) return dragPointItem(design_, item, previous_, cursor);
  if (const drag_step_t step = stepCurved(item, cursor); step.outcome != drag_outcome_t::declined)
    return step;

  if (!isTrack(item.kind))
    return isFree() ? dragPointItem(design_, item, previous_, cursor) : stepPoint(item, cursor);
  // A track that is neither along an axis nor diagonal has no direction to slide in, so it gets a
  // corner even when an angle is set.
  if (isFree() || (!isOrthogonalTrack(item.kind) && !isDiagonalTrack(item)))
    return dragTrackToCorner(design_, item, previous_, cursor);
  if (const drag_step_t step = stepSliding(item, cursor); step.outcome != drag_outcome_t::declined)
    return step;
  return isOrthogonalTrack(item.kind) ? orthogonal_.step(item, previous_, cursor)
                                      : dragDiagonal(design_, item, previous_, cursor);
}

// --- End ---

void drag_session_t::leave() {
  item_ = {};
  pushed_.reset();
  // This gives the user's undo limit back, and the store is then told of it. The bracket must be
  // ended or cancelled before, while the raised limit still holds.
  oneUndoStep_.reset();
  undo_.store().optionsChanged();
  design_.view->setCursorGrid(0);
  userInterface().popOperationName();
}

// The box alone is not enough for a track: one from (0,0) to (10,10) and one from (0,10) to (10,0)
// have the same box. Other items compare empty edges, which are equal.
bool drag_session_t::isHome() const {
  if (component_) return !component_->isElsewhere();
  const item_t* dragged = item();
  return dragged && dragged->box == home_.box &&
         (isTrack(dragged->kind) ? asTrack(*dragged).edge : edge_t()) == home_.edge;
}

// Vias take the axes in turns, and follow contours step by step: the last step may have left some way.
void drag_session_t::followToEnd() {
  // The last cursor is sent again until a step gets no farther, 20 times at most. The item is
  // looked up in each round, since a step may leave none.
  for (int steps = 0; steps < 20 && item() && item()->kind == item_kind_t::via; ++steps) {
    const point_t before = previous_;
    doMoveSegment(cursor_);
    if (previous_ == before) return;
  }
}

// A track may have stopped at a contour, or have jumped past the pointer.
bool drag_session_t::canGoOn() {
  // There must be an item, which stoppedShort() has made sure of in keep(). The try is taken back
  // whatever comes of it; only the point it reached is used.
  const scoped_value_t free(design_.options.contour, false);
  checked_step_t trial(design_);
  tellNetChanging(design_, *item()->net());
  const bool moves = step(*item(), cursor_).point != previous_;
  trial.takeBack();
  return moves;
}

// The pointer is beside the item then, and not only along a track.
bool drag_session_t::stoppedShort() const {
  const item_t* dragged = component_ ? nullptr : item();
  if (!dragged) return false;
  // For a track with a slide axis just the distance across it counts. If the level is y, the grid
  // 25 and the width 20, a cursor 35 away from the middle line is still near enough and one 36
  // away is not.
  if (const std::optional<slide_axis_t> axis = slideAxis(*dragged)) {
    const track_item_t& track = asTrack(*dragged);
    return std::abs(axis->level(cursor_) - axis->level(track.edge.start)) >
           axis->levelsIn(cursorGrid() + track.width / 2);
  }
  const point_t behind = pointDelta(previous_, cursor_);
  const box_t& box = dragged->box;
  switch (dragged->kind) {
    // The largest of the four distances is how far the cursor is outside the box, and it is
    // negative inside. With a right edge at 60 and a grid of 25, a cursor at 90 is 30 away, so the
    // via stopped short.
    case item_kind_t::via:
      return std::max({box.ll.x - cursor_.x, cursor_.x - box.ur.x, box.ll.y - cursor_.y,
                       cursor_.y - box.ur.y}) > cursorGrid();
    // At set angles a corner may rightly lag behind the cursor, so this is asked in a free drag
    // only.
    case item_kind_t::junction:
      return isFree() && std::max(std::abs(behind.x), std::abs(behind.y)) > cursorGrid();
    case item_kind_t::curved_track:
      return pointItemDistance(cursor_, *dragged) > cursorGrid();
    default:
      return false;
  }
}

void drag_session_t::settleComponent() {
  // The handles, the test for a move and the component are all fetched before component_ is reset,
  // because the first two need it. Joining and routing come after the reset, once the drag has let
  // go of the component.
  const std::vector<item_handle_t> items = overlay().floating;
  const bool hasMoved = component_->isElsewhere();
  const component_t& component = *asPad(*item()).component;
  component_.reset();
  if (!hasMoved) return;
  joinLooseCopper(netsAt(component));  // it may still lie on the ends of its tracks
  if (getRouteOnMoveToggle(design_)) routeComponent(items);
}

void drag_session_t::settleRouting(item_t& dragged) {
  if (dragged.box == home_.box) setObjectFixState(design_, dragged, home_.fixState);  // freed to be moved
  // The net is taken first because cutting may delete the item, which is why item() is asked again
  // before settling. Null means the item is back home, and then nothing is cut or joined. Pushed
  // nets come last, when this net has its final shape.
  net_t* const changed = isHome() ? nullptr : dragged.net();
  if (changed) cutLooseCopper(dragged);
  if (item()) settleItem(design_, *item());
  if (changed) joinToNet(*changed);
  pushed_->takeBackWhereClear();
}

// A corner that was drawn back over its own tracks leaves a spur, and other items a ring.
void drag_session_t::cutLooseCopper(item_t& dragged) {
  // An end that was loose when the drag began is no spur, though it too has a single track. It
  // must not be tidied away.
  const bool isSpur = !home_.isLooseEnd && dragged.kind == item_kind_t::junction && singleTrackEnd(dragged);
  isSpur ? tidyInsertedItem(design_, &dragged) : cutRing(design_, dragged);
}

// The tracks noted at the start are passed along so that what already looked like this before the
// drag can be told from what the drag made.
void drag_session_t::joinToNet(net_t& net) {
  foldHairpins(design_, net, *tracksAtStart_);
  mergeTracksOnEachOther(design_, net, *tracksAtStart_);
  if (net.hasPlane) refreshNetConnections(design_, net);  // that to the plane goes along
}

void drag_session_t::keep() {
  const busy_scope_t busy;
  followToEnd();
  // Both this and the reason are found before settling, while the item and component_ are still
  // there. The trial step is made only if the item stopped short.
  const bool isShort = stoppedShort() && !canGoOn();
  const std::string why = findWhyUnmoved();  // tidying may take the item away
  // What it has met on its way and back has not moved either.
  if (isHome() && (hasJoined_ || pushed_->count() > 0)) {
    whyUnmoved_ = why;
    return takeBack();
  }
  if (component_)
    settleComponent();
  else if (item())
    settleRouting(*item());
  // The store is asked while the bracket is still open. No changes means that nothing moved;
  // otherwise the user hears only of a move that fell short.
  if (!undo_.store().hasChanges())
    whyUnmoved_ = why;
  else if (isShort)
    whyUnmoved_ = "No room to go farther";
  undo_.end(STEP_NAME);
  leave();
}

// The first reason that applies wins, from what is known for certain to the general ones about
// room and grid.
std::string drag_session_t::findWhyUnmoved() const {
  for (const std::string& why : {obstacle(), leavesPad_ ? DRAGS_NO_COMPONENTS : remark()})
    if (!why.empty()) return why;
  const item_t* dragged = item();
  const point_t by = pointDelta(home_.grip, cursor_);
  // For a track along an axis, only movement across it counts. If the cursor goes 80 along an x
  // track and 5 up, the way is 5; with a grid of 25 the user is told that tracks move sideways,
  // not that there is no room.
  coord_t way = std::max(std::abs(by.x), std::abs(by.y));
  if (dragged && isOrthogonalTrack(dragged->kind))
    way = std::abs(dragged->kind == item_kind_t::x_track ? by.y : by.x);
  if (dragged && dragged->kind == item_kind_t::junction && design_.options.curvedRoutes &&
      staysSharp(*dragged, cursor_))
    return "Curved corners: drag it inwards";
  if (dragged && dragged->kind == item_kind_t::junction && home_.isLooseEnd && way >= cursorGrid())
    return "x lengthens a track from its end";
  if (way >= cursorGrid()) return NO_ROOM;
  return dragged && isTrack(dragged->kind) ? "Tracks move sideways, by the grid"
                                           : "Less than a step of the grid";
}

void drag_session_t::takeBack() {
  const busy_scope_t busy;
  // The dragged component is let go before the bracket puts the board back. leave() follows the
  // cancel because it lowers the undo limit again.
  component_.reset();
  undo_.cancel(STEP_NAME);
  leave();
  openAtStart_ = openConnectionCount(design_);  // what was joined to be dragged is open again
}

// What moved is routed anew where that left connections.
void drag_session_t::routeComponent(const std::vector<item_handle_t>& items) {
  // The selection is how the router is told what to route, so whatever the user had selected is
  // lost. This runs before the bracket ends, and the new tracks belong to the same step to undo.
  clearSelection(design_);
  for (const item_handle_t handle : items) {
    item_t* item = design_.store.find(handle);
    // Joining may have deleted some of the items since their handles were taken, and those are
    // skipped.
    if (!item || item->net()->isUnassigned()) continue;
    selectItem(design_, *item, true);
    for (item_t* contact : listContacts(*item))
      if (contact->kind == item_kind_t::connection) selectItem(design_, *contact, true);
  }
  autoRouteSelected(router_);
  tidySelectedNets(design_);
  clearSelection(design_);
}

}  // namespace kavit
