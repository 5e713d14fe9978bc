/*
 * Runs one mouse move from press to release. startMoveSegment picks an item and begin opens an
 * undo operation; doMoveSegment then passes each cursor position to the dragging routine that
 * suits the item and the angle option, and keeps the item and point it hands back for the next
 * step. endMove tidies or routes and closes the operation, while cancelMove takes it back; both
 * finish in leave, which restores the undo limit that begin changed. A move stays active when no
 * item is left to drag, until one of them is called.
 */
#include "tools/drag_session.h"

#include <algorithm>
#include <string>
#include <utility>

#include "design/design.h"
#include "design/items/board.h"
#include "design/items/contacts.h"
#include "design/items/delete_item.h"
#include "design/items/item_geometry.h"
#include "design/items/selection.h"
#include "design/items/tidy_junctions.h"
#include "design/settings/option_setters.h"
#include "router/passes/autoroute.h"
#include "router/router.h"
#include "runtime/user_interface.h"
#include "tools/corner_legs.h"
#include "tools/drag_45.h"
#include "tools/drag_arc.h"
#include "tools/drag_point.h"
#include "tools/move_permission.h"
#include "tools/pick_item.h"
#include "tools/selection_commands.h"
#include "tools/slide_segment.h"
#include "tools/track_ends.h"
#include "undo/undo_store.h"

namespace kavit {

namespace {

class busy_scope_t {
 public:
  busy_scope_t() { userInterface().setBusy(true); }
  busy_scope_t(const busy_scope_t&) = delete;
  busy_scope_t& operator=(const busy_scope_t&) = delete;
  ~busy_scope_t() { userInterface().setBusy(false); }
};

std::string nameOfMove(const item_t& item) {
  const component_t* component = isPadKind(item.kind) ? asPad(item).component : nullptr;
  if (item.kind == item_kind_t::pad) return "Move Component (" + component->name() + ")";
  if (component) return "Move Bond Pad (" + component->name() + ")";
  const std::string name = item.kind == item_kind_t::bond_pad ? "Move Bond Pad" : "Move";
  return item.net()->isUnassigned() ? name : name + "(" + item.net()->name() + ")";
}

}  // namespace

drag_session_t::drag_session_t(router_t& router, undo_store_t& undo)
    : router_(router), design_(router.design), undo_(undo), orthogonal_(router.push) {}

coord_t drag_session_t::cursorGrid() const {
  return item_ && item_->kind == item_kind_t::via ? design_.rules.viaGrid : design_.rules.trackGrid;
}

// --- Start ---

// Near its end a track is moved by that end, unless that is a pad.
item_t* drag_session_t::chooseItem(point_t cursor, coord_t tolerance) const {
  kind_set_t kinds{item_kind_t::bond_pad, item_kind_t::via,          item_kind_t::x_track,
                   item_kind_t::y_track,  item_kind_t::angled_track, item_kind_t::curved_track};
  if (design_.options.moveComponents) kinds.add(item_kind_t::pad);
  const picked_item_t picked = pickNearestItem(design_, cursor, tolerance, kinds);
  if (picked.place != picked_place_t::trackStart && picked.place != picked_place_t::trackEnd)
    return picked.item;
  item_t& track = *picked.item;
  // For tracks of direction 2 the picked start lies at the contacts of the track's end, so the
  // sides are swapped.
  const bool atStart = (picked.place == picked_place_t::trackStart) == (trackDirection(track) != 2);
  item_t* contact = (atStart ? track.start : track.end).first();
  if (!contact) return &track;
  // May put a junction into the design before the undo operation is open, which is why a refusal
  // in startMoveSegment tidies it.
  contact = ensureJunction(design_, track, *contact);
  return contact->kind == item_kind_t::pad || contact->kind == item_kind_t::bond_pad ? &track : contact;
}

move_start_t drag_session_t::startMoveSegment(point_t cursor, coord_t tolerance) {
  // Comes first because ending a move may tidy away or replace items, and the choice has to be
  // made from what is left.
  endMove();
  item_t* item = chooseItem(cursor, tolerance);
  if (!item) return move_start_t::nothingThere;
  if (const std::optional<refusal_t> refusal = whyNotMovable(design_, *item)) {
    tidyJunction(design_, *item, true);
    showMessage(refusal->message, refusal->text);
    return move_start_t::refused;
  }
  previous_ = cursor;
  begin(*item);
  return move_start_t::started;
}

void drag_session_t::begin(item_t& item) {
  isActive_ = true;
  item_ = &item;
  userInterface().pushOperationName(nameOfMove(item));
  // A move can be cancelled even when the user keeps no steps.
  undoLimit_ = std::exchange(design_.options.undoLimit, std::max(design_.options.undoLimit, 1));
  undo_.openUndoOperation();
  net_t& net = *item.net();
  component_t* component = isPadKind(item.kind) ? asPad(item).component : nullptr;
  // Listeners hear of it before the component drag and the fix state below change anything.
  for (design_events_t* listener : design_.listeners) {
    if (component) listener->componentChanging(*component);
    listener->netChanging(net);
  }
  if (item.kind == item_kind_t::pad) component_.emplace(design_, *component);
  if (item.fixState == fix_state_t::preroute) setObjectFixState(item, fix_state_t::unfixed);
  if (!net.isUnassigned()) makeCurrentRouteNet(router_, net);
}

// --- Steps ---

void drag_session_t::doMoveSegment(point_t cursor) {
  if (!item_) return;
  const busy_scope_t busy;
  const drag_step_t done = step(*item_, cursor);
  // Returns before item_ is set: leave has already cleared it, and the item of a cancelled step
  // must not be put back.
  if (done.outcome == drag_outcome_t::cancel) return cancelMove();
  item_ = done.item;
  previous_ = done.point;
}

// Declines where nothing is to be curved.
drag_step_t drag_session_t::stepCurved(item_t& item, point_t cursor) {
  const bool isArc = item.kind == item_kind_t::curved_track;
  if (!isArc && !design_.options.curvedRoutes) return {drag_outcome_t::declined, &item, previous_};
  const drag_step_t step = dragFillet(design_, item, previous_, cursor);
  // A bend is tried for tracks alone; a via or junction that dragFillet declines goes back to
  // step, which finds another way.
  if (step.outcome != drag_outcome_t::declined || !isTrack(item.kind)) return step;
  return bendTrack(design_, item, previous_, cursor);
}

drag_step_t drag_session_t::step(item_t& item, point_t cursor) {
  // The first way that fits wins: a component or bond pad is moved alike at every angle setting,
  // curves come before the straight ways, and a way that declines hands over to the next.
  if (component_) return component_->step(item, previous_, cursor);
  if (item.kind == item_kind_t::bond_pad) return dragPointItem(design_, item, previous_, cursor);
  if (const drag_step_t step = stepCurved(item, cursor); step.outcome != drag_outcome_t::declined)
    return step;

  const int angle = design_.options.angle;
  if (!isTrack(item.kind)) {
    if (angle == 0) return dragPointItem(design_, item, previous_, cursor);
    if (angle == 45 && item.kind == item_kind_t::junction)
      if (const drag_step_t step = dragCorner45(design_, item, previous_, cursor);
          step.outcome != drag_outcome_t::declined)
        return step;
    return orthogonal_.step(item, previous_, cursor);
  }
  if (angle == 0 || (!isOrthogonalTrack(item.kind) && !isDiagonalTrack(item)))
    return dragTrackToCorner(design_, item, previous_, cursor);
  if (const drag_step_t step = slideSegment(design_, item, previous_, cursor);
      step.outcome != drag_outcome_t::declined)
    return step;
  return isOrthogonalTrack(item.kind) ? orthogonal_.step(item, previous_, cursor)
                                      : dragDiagonal(design_, item, previous_, cursor);
}

// --- End ---

void drag_session_t::leave() {
  isActive_ = false;
  item_ = nullptr;
  // The user's limit goes back before optionsChanged, so that the undo store sees it; begin had
  // raised a limit of 0 to 1. The undo operation must be closed or cancelled by then.
  design_.options.undoLimit = undoLimit_;
  undo_.optionsChanged();
  userInterface().popOperationName();
}

void drag_session_t::endMove() {
  if (!isActive_) return;
  const busy_scope_t busy;
  if (component_) {
    // Handles are taken before component_ is reset, because its destructor may put back or replace
    // items; routeComponent looks them up again and skips those that are gone.
    std::vector<item_handle_t> items;
    for (const item_t* item : component_->items()) items.push_back(design_.store.handle(item));
    component_.reset();
    if (getRouteOnMoveToggle(design_) && !undo_.isUndoRedoRunning()) routeComponent(items);
  } else {
    tidyAroundItem(design_, item_);
  }
  // Tidying and routing have to be done by now to belong to the same undo step as the move.
  undo_.closeUndoOperation("Move");
  leave();
}

void drag_session_t::cancelMove() {
  if (!isActive_) return;
  const busy_scope_t busy;
  // Reset first, so that what the destructor of the component drag changes is taken back with the
  // rest.
  component_.reset();
  undo_.cancelUndoOperation();
  leave();
}

// What moved is routed anew where that left connections.
void drag_session_t::routeComponent(const std::vector<item_handle_t>& items) {
  // The router works from the selection, so the moved items and their connections replace whatever
  // was selected before.
  clearSelection(design_);
  for (const item_handle_t handle : items) {
    item_t* item = design_.store.find(handle);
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
