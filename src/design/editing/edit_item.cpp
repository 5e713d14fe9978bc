/*
 * Changes the geometry of items while they keep their identity and contacts. Moves go through
 * translateItem, which shifts the records of the item by one distance, then updates attached
 * connections and tells the listeners. New ends or a new width of a track end up in reshapeTrack,
 * unless nothing would change. Attached tracks do not follow a moved item by themselves;
 * snapTrackToContacts brings their ends there.
 */
#include "design/editing/edit_item.h"

#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/records/component_pads.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

void move(point_t& point, point_t by) {
  point = {point.x + by.x, point.y + by.y};
}

void move(box_t& box, point_t by) {
  if (box.ll.x > box.ur.x) return;  // the empty box stays empty
  move(box.ll, by);
  move(box.ur, by);
}

void move(edge_t& edge, point_t by) {
  move(edge.start, by);
  move(edge.end, by);
}

void move(shape_list_t& shapes, point_t by) {
  for (outline_t& outline : shapes)
    for (edge_t& edge : outline) move(edge, by);
}

void moveRecords(item_t& item, point_t by) {
  move(item.box, by);
  for (item_part_t* part : item.parts) move(part->box, by);
  if (isTrack(item.kind)) {
    move(asTrack(item).edge, by);
  } else if (isArea(item.kind)) {
    move(asArea(item).outline, by);
    move(asArea(item).holes, by);
    // Comes last, as outline and holes both have to be at their new place.
    asArea(item).findRuns();
  } else if (isPadKind(item.kind)) {
    move(asPad(item).position, by);
  }
}

// A bond pad goes where the record of its component can hold it. Returns the way to there.
point_t moveBondPadEntry(const pad_item_t& bondPad, point_t by) {
  const point_t from = bondPad.position;
  // The record may not be able to hold the wished place: for a wish of 10 to the right and a
  // nearest place at 8, the way returned is 8.
  const bond_pad_place_t place = nearestBondPadPlace(bondPad, {from.x + by.x, from.y + by.y});
  rif_com_bond_pad_t& entry = bondPad.component->record->bondPads[static_cast<size_t>(bondPad.pin)];
  entry.dx = place.offset.x;
  entry.dy = place.offset.y;
  return pointDelta(from, place.at);
}

}  // namespace

void translateItem(design_t& design, item_t& item, coord_t dx, coord_t dy, bool keepRecord) {
  if ((dx == 0 && dy == 0) || item.kind == item_kind_t::power_plane) return;
  if (item.kind == item_kind_t::bond_pad && asPad(item).component && !keepRecord) {
    // The component is told before its record changes. Afterwards dx and dy are the way really
    // gone, which the listeners get as well.
    tellComponentChanging(design, *asPad(item).component);
    const point_t by = moveBondPadEntry(asPad(item), {dx, dy});
    dx = by.x;
    dy = by.y;
  }
  {
    // The block closes the change before connections and listeners look at the item.
    const item_change_t change(design, item);
    moveRecords(item, {dx, dy});
  }
  forEachContact(item, [&](item_t& other, contact_side_t) {
    if (other.kind == item_kind_t::connection) updateTrackBounds(design, other);
    return false;
  });
  for (design_events_t* listener : design.listeners) listener->itemMoved(item, dx, dy);
}

void moveItemToPoint(design_t& design, item_t& item, point_t point) {
  const point_t from = referencePoint(item);
  translateItem(design, item, point.x - from.x, point.y - from.y);
}

// --- Tracks ---

void reshapeTrack(design_t& design, item_t& item, const edge_t& edge, coord_t width) {
  require(isTrack(item.kind));
  track_item_t& track = asTrack(item);
  const item_change_t change(design, track);
  for (item_part_t* part : track.parts) delete part;
  track.parts.clear();
  shapeTrack(track, edge, width);
  if (track.selfContained) return;
  // A new track knows the rectangles that cover this shape.
  track_item_t* model = createTrack(design, track.group, edge, width, track.layers.low, track.fixState);
  // The track's own list is empty by now, so the model is freed without parts. Those taken over
  // must point to this track and carry its marks.
  track.parts.swap(model->parts);
  for (item_part_t* part : track.parts) {
    part->item = &track;
    part->fixState = track.fixState;
    part->errorMark = track.errorMark;
  }
  design.store.free(model);
}

item_t* setTrackEnds(design_t& design, item_t& track, point_t start, point_t end) {
  const edge_t& old = asTrack(track).edge;
  // The same ends in the other order count as no change, so the track keeps its direction.
  if ((start == old.start && end == old.end) || (start == old.end && end == old.start)) return &track;
  reshapeTrack(design, track, {start, end, old.blg}, asTrack(track).width);
  return &track;
}

item_t* moveTrackEndPoint(design_t& design, item_t& track, point_t from, point_t to) {
  const edge_t& edge = asTrack(track).edge;
  // Any point other than the start moves the end, so the caller has to pass one of the two.
  return from == edge.start ? setTrackEnds(design, track, to, edge.end)
                            : setTrackEnds(design, track, edge.start, to);
}

void setTrackWidth(design_t& design, item_t& track, coord_t width) {
  if (width != asTrack(track).width) reshapeTrack(design, track, asTrack(track).edge, width);
}

namespace {

// Where a track has to end to meet what is attached to it. Only point items have a place of their own; where
// a track or an area lies, the end stays.
point_t placeOfContact(const item_t* contact, point_t end) {
  return contact && isPointItem(contact->kind) ? referencePoint(*contact) : end;
}

// Whether a track runs from its end contact to its start contact, after one of them moved away.
bool runsBackwards(const item_t& track) {
  for (const bool nodes : {false, true}) {  // tracks first: they did not move
    for (const contact_side_t side : {AT_START, AT_END}) {
      const item_t* contact = (side == AT_START ? track.start : track.end).first();
      if (!contact || isPointItem(contact->kind) != nodes) continue;
      // A direction of 1 decides nothing and the next contact is asked; 2 means backwards,
      // anything else forwards. Without an answer the track counts as running forwards.
      if (const int direction = directionSeenFrom(track, side); direction != 1) return direction == 2;
    }
  }
  return false;
}

}  // namespace

item_t* snapTrackToContacts(design_t& design, item_t& track) {
  const edge_t& edge = asTrack(track).edge;
  const bool backwards = runsBackwards(track);
  // Take a track from (0, 0) to (10, 0) whose start contact is a via that moved from (10, 0) to
  // (12, 0). The contacts are swapped here, so the end goes to (12, 0) and the start stays.
  const item_t* atStart = (backwards ? track.end : track.start).first();
  const item_t* atEnd = (backwards ? track.start : track.end).first();
  return setTrackEnds(design, track, placeOfContact(atStart, edge.start), placeOfContact(atEnd, edge.end));
}

}  // namespace kavit
