/*
 * Moves a point item such as a via, bond pad or junction with the cursor, or breaks a track into
 * two legs that meet at the cursor. A dragged point item is snapped first, then a point_move_t
 * tests the new place and only afterwards applies it. Testing and applying sort the contacts alike
 * and must be changed together: free tracks follow with their end, while other tracks and point
 * items stay and get a connector from the old place to the new. Allowing errors skips the
 * clearance tests, but not the other reasons to refuse.
 */
#include "tools/drag/drag_point.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/items/wire_bonds.h"
#include "design/measuring/touching_items.h"
#include "design/records/component_pads.h"
#include "runtime/failures/failure.h"
#include "tools/drag/track_ends.h"

namespace kavit {

namespace {

struct track_shape_t {
  coord_t width = 0;
  int layer = 0;
};

// Of a new track between two attached items: like the one that is a track, else on the best layer that both
// have, the current one before other active ones.
track_shape_t connectorShape(const design_t& design, const item_t& a, const item_t& b) {
  for (const item_t* track : {&a, &b})
    if (isTrack(track->kind)) return {asTrack(*track).width, track->layers.low};
  const layer_span_t common = a.layers.clippedTo(b.layers);
  const layer_table_t& layers = design.layers;
  const auto rank = [&](int layer) {
    return layer == layers.current() ? 3 : layers[layer].active ? 2 : layers[layer].present ? 1 : 0;
  };
  int best = 0, bestRank = 0;
  // On equal rank the lowest layer wins. If layer 1 is merely present, 2 and 3 are active and the
  // current layer is not shared, the result is 2.
  for (int layer = common.low; layer <= common.high; ++layer)
    if (rank(layer) > bestRank) {
      best = layer;
      bestRank = rank(layer);
    }
  // Layers that are not present rank 0 and are never chosen, so this fails when the two items
  // share no present layer.
  require(best != 0);
  return {netTrackWidth(design, *a.net(), best, design.options.widthType), best};
}

bool isFree(const item_t& item) {
  return !isFixedOrHeld(item);
}

// A point item, and the place that it is to move to.
class point_move_t {
 public:
  point_move_t(design_t& design, item_t& item, point_t to)
      : design_(design), item_(item), from_(referencePoint(item)), to_(to) {}

  // To be asked before apply, which makes no checks of its own. Contacts are asked even when
  // errors are allowed, since some refuse for reasons other than clearance.
  bool isPossible() { return (design_.options.errors || isClearItself()) && contactsAllowIt(); }
  void apply();

 private:
  bool isClearItself();
  bool contactsAllowIt();
  bool contactAllowsIt(item_t& contact);
  // What a track ends on decides how far its copper counts.
  bool trackIsClear(const edge_t& edge, const track_shape_t& shape, const contact_list_t& start,
                    const contact_list_t& end) {
    // A track without length adds no copper, so there is nothing to test.
    if (design_.options.errors || edge.start == edge.end) return true;
    track_item_t track = trialTrack(design_, *item_.net(), edge, shape.width, shape.layer);
    track.start = start;
    track.end = end;
    return itemUntouched(design_, track);
  }

  design_t& design_;
  item_t& item_;
  const point_t from_, to_;
};

bool point_move_t::isClearItself() {
  if (item_.kind == item_kind_t::junction) return true;
  const deferred_delete_t deferred(design_);
  // The test is made with a copy, so the item itself stays put if the move is refused. On a short
  // move the copy may overlap the original, which is why touching that one is excused.
  item_t* copy = duplicateItem(design_, item_);
  moveItemToPoint(design_, *copy, to_);
  const std::vector<item_t*> touching = findTouchingItems(design_, *copy);
  deleteItem(design_, copy);
  return std::ranges::all_of(touching, [this](const item_t* other) { return other == &item_; });
}

bool point_move_t::contactsAllowIt() {
  // One refusal stops the move; without contacts there is nothing to refuse it.
  return !forEachContact(item_,
                         [this](item_t& contact, contact_side_t) { return !contactAllowsIt(contact); });
}

bool point_move_t::contactAllowsIt(item_t& contact) {
  if (contact.kind == item_kind_t::connection) return true;
  // The area does not follow, so the contact lasts only if the new place is still in its copper.
  if (isCopperArea(contact.kind)) return pointInCopper(to_, contact);
  if (isTrack(contact.kind) && isFree(contact)) {
    const track_item_t& track = asTrack(contact);
    edge_t edge = track.edge;
    (edge.start == from_ ? edge.start : edge.end) = to_;
    return trackIsClear(edge, {track.width, track.layers.low}, track.start, track.end);
  }
  require(isTrack(contact.kind) || isPointItem(contact.kind));
  // Reached only for a wire bond that is fixed or held: it can neither follow nor be extended by a
  // connector.
  if (isWireBond(design_, contact)) return false;
  contact_list_t start;
  start.push(&contact);
  return trackIsClear({from_, to_}, connectorShape(design_, contact, item_), start, {});
}

void point_move_t::apply() {
  const deferred_delete_t deferred(design_);
  moveItemToPoint(design_, item_, to_);
  // The list is a separate vector, so joining connectors to the item inside the loop does not
  // disturb the iteration.
  for (item_t* contact : listContacts(item_)) {
    if (contact->kind == item_kind_t::connection || isCopperArea(contact->kind)) continue;
    if (isTrack(contact->kind) && isFree(*contact)) {
      // The bond takes its ends from its contacts, so the item must already be at its new place.
      if (isWireBond(design_, *contact))
        snapTrackToContacts(design_, *contact);
      else
        moveTrackEndPoint(design_, *contact, from_, to_);
      continue;
    }
    // What stays is joined to the new place.
    const track_shape_t shape = connectorShape(design_, *contact, item_);
    item_t& connector =
        *createTrack(design_, item_.group, {from_, to_}, shape.width, shape.layer, fix_state_t::unfixed);
    insertBetween(connector, *contact, item_);
    addItemToDesign(design_, connector);
  }
  // Comes last, when each contact has been dealt with and the item has its final connections.
  tidyAroundHeldItem(design_, &item_);
}

bool mayMove(const item_t& item) {
  if (isFixedOrHeld(item)) return false;
  // A junction needs at least one free track to follow it; with only fixed tracks or other items
  // attached it stays.
  return item.kind != item_kind_t::junction || forEachContact(item, [](const item_t& other, contact_side_t) {
           return isTrack(other.kind) && isFree(other);
         });
}

}  // namespace

drag_step_t dragPointItem(design_t& design, item_t& item, point_t previous, point_t cursor) {
  const board_rules_t& rules = design.rules;
  const coord_t grid = item.kind == item_kind_t::via ? rules.viaGrid : rules.trackGrid;
  const point_t from = referencePoint(item);
  std::optional<point_t> to = snappedMove(from, pointDelta(previous, cursor), grid);
  if (!to || !mayMove(item)) return stays(item, previous);
  // Applied after snapping, so the final place of such a pad may be off the grid.
  if (item.kind == item_kind_t::bond_pad && asPad(item).component)
    to = nearestBondPadPlace(asPad(item), *to).at;
  point_move_t move(design, item, *to);
  if (!move.isPossible()) return stays(item, previous);
  move.apply();
  // Advances by what the item really moved, not to the cursor. If the cursor went 14 and the item
  // 10, the remaining 4 count towards the next step.
  return {drag_outcome_t::moved, &item, translatePoint(previous, pointDelta(from, *to))};
}

drag_step_t dragTrackToCorner(design_t& design, item_t& item, point_t previous, point_t cursor) {
  if (item.fixState != fix_state_t::unfixed) return stays(item, previous);
  const track_item_t& track = asTrack(item);
  const point_t corner = nearGridPoint(cursor, design.rules.trackGrid);
  // Both legs are tested before the track is cut, so a refusal leaves the design as it was. A leg
  // is skipped when the corner falls on that end of the track.
  if (!design.options.errors)
    for (const point_t end : {track.edge.start, track.edge.end}) {
      track_item_t leg = trialTrack(design, *item.net(), {corner, end}, track.width, track.layers.low);
      if (corner != end && !itemUntouched(design, leg)) return stays(item, previous);
    }
  const deferred_delete_t deferred(design);
  item_t* junction = cutTrackAt(design, item, corner);
  tidyAroundHeldItem(design, junction);
  return {drag_outcome_t::moved, junction, cursor};
}

}  // namespace kavit
