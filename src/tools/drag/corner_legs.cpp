/*
 * Works out how tracks follow a junction that moves, and carries this out. legsAfterMove only
 * reads: it gives each track a new end and leaves the gap from there to the junction to a diagonal
 * piece. moveCorner takes that plan before anything moves, then shifts the junction, resets the
 * track ends, fits in the pieces and tidies what it changed.
 */
#include "tools/drag/corner_legs.h"

#include <algorithm>
#include <cstdlib>

#include "design/connectivity/contacts.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidying.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "tools/drag/track_ends.h"

namespace kavit {

bool isDiagonalTrack(const item_t& item) {
  if (item.kind != item_kind_t::angled_track) return false;
  const line_t line = itemEndPoints(item);
  return std::abs(line.end.x - line.start.x) == std::abs(line.end.y - line.start.y);
}

namespace {

// From a towards b by a distance, but not past b.
coord_t approach(coord_t a, coord_t b, coord_t distance) {
  return a < b ? std::min(a + distance, b) : std::max(a - distance, b);
}

coord_t between(coord_t value, coord_t a, coord_t b) {
  return std::clamp(value, std::min(a, b), std::max(a, b));
}

// The far end of a diagonal leg slides along what lies beyond it, so far that the leg can stay diagonal.
point_t slideFarEnd(const item_t& junction, const item_t& leg, point_t farEnd, point_t from, point_t to) {
  const bool rises = (farEnd.x > from.x) == (farEnd.y > from.y);
  // Where the diagonal through the new corner crosses the height of the far end: with a rising
  // leg, a corner at (2, 0) and a far end at (10, 10), x is 2 + 10 = 12.
  const auto meetHorizontal = [&] { return to.x + (rises ? 1 : -1) * (farEnd.y - to.y); };
  const auto meetVertical = [&] { return to.y + (rises ? 1 : -1) * (farEnd.x - to.x); };
  const item_t* beyond = contactBeyond(leg, junction);
  if (beyond && beyond->kind == item_kind_t::x_track)
    return {between(meetHorizontal(), to.x, otherEndPoint(*beyond, farEnd).x), farEnd.y};
  if (beyond && beyond->kind == item_kind_t::y_track)
    return {farEnd.x, between(meetVertical(), to.y, otherEndPoint(*beyond, farEnd).y)};
  // A new piece begins there and leads towards the junction.
  if (std::abs(int64_t{to.x} - farEnd.x) > std::abs(int64_t{to.y} - farEnd.y))
    return {between(meetHorizontal(), farEnd.x, to.x), farEnd.y};
  // A corner at (2, 0) and a far end at (10, 10) with no orthogonal track beyond give (10, 8): the
  // leg becomes upright from 10 to 8, and the new piece is diagonal.
  return {farEnd.x, between(meetVertical(), farEnd.y, to.y)};
}

}  // namespace

std::vector<corner_leg_t> legsAfterMove(const item_t& junction, point_t to) {
  const point_t from = referencePoint(junction);
  std::vector<corner_leg_t> legs;
  for (item_t* track : listContacts(junction)) {
    if (!isTrack(track->kind)) continue;
    // A level track from (0, 0) to (20, 0) whose corner goes to (0, 5) now ends at (5, 0). If it
    // were 3 long, it would end at (3, 0), and the piece would not be diagonal.
    const point_t farEnd = otherEndPoint(*track, from);
    point_t end = to;
    if (track->kind == item_kind_t::x_track)
      end = {approach(to.x, farEnd.x, std::abs(to.y - from.y)), farEnd.y};
    else if (track->kind == item_kind_t::y_track)
      end = {farEnd.x, approach(to.y, farEnd.y, std::abs(to.x - from.x))};
    else if (isDiagonalTrack(*track))
      end = slideFarEnd(junction, *track, farEnd, from, to);
    legs.push_back({track, farEnd, end});
  }
  return legs;
}

void moveCorner(design_t& design, item_t& junction, point_t to) {
  const deferred_delete_t deferred(design);
  // The plan reads the junction's old position, so it has to be made before the move.
  const std::vector<corner_leg_t> legs = legsAfterMove(junction, to);
  moveItemToPoint(design, junction, to);
  std::vector<item_t*> changed;
  for (const corner_leg_t& leg : legs) {
    track_item_t& track = asTrack(*leg.track);
    setTrackEnds(design, track, leg.farEnd, leg.end);
    changed.push_back(&track);
    if (leg.end == to) continue;
    item_t& piece = *createTrack(design, junction.group, {to, leg.end}, track.width, track.layers.low,
                                 fix_state_t::unfixed);
    piece.selected = track.selected;
    insertBetween(piece, track, junction);
    addItemToDesign(design, piece);
    changed.push_back(&piece);
  }
  tidying_t(design, &changed, &junction).tidyWork(false);
}

}  // namespace kavit
