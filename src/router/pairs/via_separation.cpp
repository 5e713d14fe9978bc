/*
 * Moves vias of two neighbouring nets apart where one is too close to the other or to its tracks.
 * The ways of both nets are listed from their ends and their vias paired in that order. For a pair
 * that is too close, short stubs are removed first; then both vias must join two tracks each,
 * either as corners or as runs along the same axis. The first via moves, and the second only if it
 * is still in conflict. Short jogs on the layers of the tracks keep the vias connected.
 */
#include "router/pairs/via_separation.h"

#include <algorithm>
#include <optional>

#include "checks/clearance_check.h"
#include "design/connectivity/circle_guard.h"
#include "design/connectivity/reroot.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "geometry/grid.h"
#include "router/pairs/track_pieces.h"

namespace kavit {

// After rerooting, the start side of every item leads towards the start, so the walk goes from the
// end backwards and the list is turned round at last. Neither of the two items is in it. The walk
// also stops where the chain breaks off or closes into a circle; what was found until then is
// returned, so a caller that needs the whole way has to check it.
std::vector<item_t*> routeBetween(design_t& design, item_t& start, item_t& end) {
  rerootAtItem(design, start);
  std::vector<item_t*> items;
  circle_guard_t circle(end);
  for (item_t* item = end.start.first(); item && item != &start && !circle.closedAt(item);
       item = item->start.first())
    items.push_back(item);
  std::ranges::reverse(items);
  return items;
}

namespace {

bool isAngled(item_kind_t kind) {
  return kind == item_kind_t::angled_track || kind == item_kind_t::curved_track;
}

// A via with the two tracks that it joins.
struct joining_via_t {
  pad_item_t* via = nullptr;
  item_t *above = nullptr, *below = nullptr;

  bool isRunOf(item_kind_t kind) const { return above->kind == kind && below->kind == kind; }
  bool isCorner() const {
    return (above->kind == item_kind_t::x_track && below->kind == item_kind_t::y_track) ||
           (above->kind == item_kind_t::y_track && below->kind == item_kind_t::x_track);
  }
  // Gives the lower track whenever the upper one is not of the kind, so it is meaningful only for
  // a corner, where each kind occurs once.
  item_t& track(item_kind_t kind) const { return above->kind == kind ? *above : *below; }
};

std::optional<joining_via_t> joiningVia(item_t& via) {
  item_t *above = via.start.first(), *below = via.end.first();
  // The sizes are tested before the kinds, since a side without an item has no first one to look
  // at.
  const bool joins =
      via.start.size() == 1 && via.end.size() == 1 && isTrack(above->kind) && isTrack(below->kind);
  if (!joins || isFixedOrHeld(via) || isFixedOrHeld(*above) || isFixedOrHeld(*below)) return std::nullopt;
  return joining_via_t{&asPad(via), above, below};
}

// A track shorter than it is wide hides what the via joins. Where the via's other track can end behind it
// just as well, the via goes there.
void slideOverStub(design_t& design, item_t& via) {
  // Tries the stub on either side. The via moves to the far end of the stub, its other track is
  // stretched to that point, and the stub is taken out of the chain.
  const std::optional<joining_via_t> joining = joiningVia(via);
  if (!joining) return;
  const point_t from = joining->via->position;
  for (item_t* stub : {joining->above, joining->below}) {
    item_t& track = stub == joining->above ? *joining->below : *joining->above;
    // Away from the via, which is the start side for the track above and the end side for the one
    // below.
    const item_t* beyond = (stub == joining->above ? stub->start : stub->end).first();
    const point_t to = otherEndPoint(*stub, from), far = otherEndPoint(track, from);
    // The stretched track must keep its direction: an x track can follow only if the far end of
    // the stub lies on its own line.
    const bool isAlong = far != to && trackKind({far, to}) == track.kind && !isAngled(track.kind);
    if (!isAlong || !beyond || !isTrack(beyond->kind) || pointDistance(from, to) >= asTrack(*stub).width)
      continue;
    moveTrackEndPoint(design, track, from, to);
    moveItemToPoint(design, via, to);
    bridgeOverItem(*stub);
    deleteItem(design, stub);
    // What was read from the via no longer holds after a slide, so there is at most one for each
    // call.
    return;
  }
}

// One axis of a pair of vias.
struct extent_t {
  coord_t at, low, high;  // the centre; how far the copper reaches from there, low not positive
};
extent_t extentOf(const pad_item_t& via, bool isX) {
  const auto along = [&](point_t p) { return isX ? p.x : p.y; };
  const coord_t at = along(via.position);
  // A via at 1000 with copper from 700 to 1300 gives 1000, -300 and 300.
  return {at, along(via.box.ll) - at, along(via.box.ur) - at};
}

// Where two vias go along one axis, on their grid, so that each clears the other's tracks.
struct apart_t {
  coord_t first, second;
};
apart_t apart(const extent_t& first, const extent_t& second, coord_t fromFirst, coord_t fromSecond,
              coord_t grid) {
  // Each target is reckoned from where the other via is now, since that is where the other's
  // tracks lie. With vias at 1000 and 1200, copper reaching 300, a room of 200 on both sides and a
  // grid of 50, the first goes to 700 and the second to 1500. Rounding leads outwards, and vias at
  // the same place take the branch below, where the first goes up.
  if (first.at < second.at)
    return {gridBelow(second.at - fromSecond - first.high, grid),
            gridAbove(first.at + fromFirst - second.low, grid)};
  return {gridAbove(second.at + fromSecond - first.low, grid),
          gridBelow(first.at - fromFirst - second.high, grid)};
}
// Never nearer to each other than they are.
apart_t apartAtCorner(const extent_t& first, const extent_t& second, coord_t fromFirst, coord_t fromSecond,
                      coord_t grid) {
  const apart_t to = apart(first, second, fromFirst, fromSecond, grid);
  // Vias at 1000 and 2000 with the same measures would both get 1500, so each keeps its own place
  // instead.
  if (first.at < second.at) return {std::min(first.at, to.first), std::max(second.at, to.second)};
  return {std::max(first.at, to.first), std::min(second.at, to.second)};
}

// A track between the via and one of its tracks.
void insertJog(design_t& design, item_t& via, item_t& track, point_t atTrack, point_t atVia) {
  // Where the track already ends at the via, a jog would have no length.
  if (atTrack == atVia) return;
  track_item_t* jog = createTrack(design, via.group, {atTrack, atVia}, asTrack(track).width, track.layers.low,
                                  track.fixState);
  insertBetween(*jog, via, track);
  addItemToDesign(design, *jog);
}

// The tracks stay on their lines and end beside the via.
void moveCornerVia(design_t& design, const joining_via_t& joining, point_t to) {
  item_t &xTrack = joining.track(item_kind_t::x_track), &yTrack = joining.track(item_kind_t::y_track);
  const point_t from = joining.via->position, xEnd{to.x, from.y}, yEnd{from.x, to.y};
  // Nothing moves if one of the tracks would shrink to a point.
  if (to == from || otherEndPoint(xTrack, from) == xEnd || otherEndPoint(yTrack, from) == yEnd) return;
  // Each track changes only along its own line. When the via goes from (0, 0) to (-300, -400), the
  // x track ends at (-300, 0) and the y track at (0, -400), and a jog leads from each of these
  // points to the via.
  moveTrackEndPoint(design, xTrack, from, xEnd);
  moveTrackEndPoint(design, yTrack, from, yEnd);
  moveItemToPoint(design, *joining.via, to);
  insertJog(design, *joining.via, xTrack, xEnd, to);
  insertJog(design, *joining.via, yTrack, yEnd, to);
}

// The tracks stay as they are, and the via stands off their line.
void moveRunVia(design_t& design, const joining_via_t& joining, point_t to) {
  const point_t from = joining.via->position;
  moveItemToPoint(design, *joining.via, to);
  // Both jogs take the same path, one on the layer of each track.
  insertJog(design, *joining.via, *joining.above, from, to);
  insertJog(design, *joining.via, *joining.below, from, to);
}

using via_mover_t = void (*)(design_t&, const joining_via_t&, point_t);

void movePair(design_t& design, const joining_via_t& first, point_t firstTo, const joining_via_t& second,
              point_t secondTo, via_mover_t moveVia) {
  moveVia(design, first, firstTo);
  // Moving the first via is often enough. The check must come after that move, and the target of
  // the second stays valid because it does not depend on where the first one went.
  if (!itemIsClear(design, *second.via)) moveVia(design, second, secondTo);
}

void separateCorners(design_t& design, const joining_via_t& first, const joining_via_t& second) {
  const auto along = [&](bool isX, item_kind_t across) {
    // Along x it is the y tracks that stand in the way, and along y the x tracks, so each axis
    // takes its room from the tracks across it.
    return apartAtCorner(extentOf(*first.via, isX), extentOf(*second.via, isX),
                         roomBeside(design, first.track(across), *second.via),
                         roomBeside(design, second.track(across), *first.via), design.rules.viaGrid);
  };
  const apart_t x = along(true, item_kind_t::y_track), y = along(false, item_kind_t::x_track);
  movePair(design, first, {x.first, y.first}, second, {x.second, y.second}, moveCornerVia);
}

void separateRuns(design_t& design, const joining_via_t& first, const joining_via_t& second, bool runAlongX) {
  // The vias leave the line of their tracks sideways, so only the axis across the run is worked
  // out. The room is the widest that either track of a via asks for, and not less than the spacing
  // between vias counted from the edge of the track. With 150 between vias, 100 between via and
  // track and a width of 200, that is 250 rather than 200.
  const coord_t betweenVias = std::max(itemPairSpacing(design, *first.via, *second.via), 0);
  const auto clearance = [&](const joining_via_t& of, const joining_via_t& other) {
    coord_t widest = 0;
    for (const item_t* track : {of.above, of.below})
      widest = std::max(
          {widest, roomBeside(design, *track, *other.via), betweenVias + (asTrack(*track).width + 1) / 2});
    return widest;
  };
  const apart_t to = apart(extentOf(*first.via, !runAlongX), extentOf(*second.via, !runAlongX),
                           clearance(first, second), clearance(second, first), design.rules.viaGrid);
  const auto moved = [&](point_t from, coord_t across) {
    // The place along the run stays the same.
    return runAlongX ? point_t{from.x, across} : point_t{across, from.y};
  };
  movePair(design, first, moved(first.via->position, to.first), second,
           moved(second.via->position, to.second), moveRunVia);
}

void separatePair(design_t& design, item_t& first, item_t& second) {
  slideOverStub(design, first);
  slideOverStub(design, second);
  // Read only now, because sliding over a stub may have changed the tracks of either via and
  // turned a run into a corner.
  const std::optional<joining_via_t> followed = joiningVia(first), moving = joiningVia(second);
  if (!followed || !moving) return;
  if (followed->isCorner() && moving->isCorner()) {
    separateCorners(design, *followed, *moving);
    return;
  }
  // Pairs that mix a corner with a run, run along different axes or have angled tracks stay where
  // they are.
  for (const item_kind_t kind : {item_kind_t::x_track, item_kind_t::y_track}) {
    if (!followed->isRunOf(kind) || !moving->isRunOf(kind)) continue;
    separateRuns(design, *followed, *moving, kind == item_kind_t::x_track);
    return;
  }
}

std::vector<item_t*> viasFromEnd(design_t& design, item_t& start, item_t& end) {
  std::vector<item_t*> vias = routeBetween(design, start, end);
  std::erase_if(vias, [](const item_t* item) { return item->kind != item_kind_t::via; });
  std::ranges::reverse(vias);
  return vias;
}

// With the other via or with a track beside it.
bool crowds(design_t& design, item_t& via, const item_t& other) {
  return forEachConflict(design, via, [&](const item_t& found) {
    // Tracks count only if they touch the other via; conflicts with anything else are no reason to
    // move this pair.
    return &found == &other || (isTrack(found.kind) && contactSide(other, found) != NOT_ATTACHED);
  });
}

}  // namespace

void separateFollowedVias(design_t& design, item_t& followedStart, item_t& followedEnd, item_t& newStart,
                          item_t& newEnd) {
  const deferred_delete_t deferred(design);
  const std::vector<item_t*> followed = viasFromEnd(design, followedStart, followedEnd);
  const std::vector<item_t*> added = viasFromEnd(design, newStart, newEnd);
  // Counted from the ends: of three followed vias and two new ones, the followed via nearest the
  // start has no partner and is left alone.
  for (size_t i = 0; i < std::min(followed.size(), added.size()); ++i) {
    item_t &first = *followed[i], &second = *added[i];
    if (crowds(design, second, first) || crowds(design, first, second)) separatePair(design, first, second);
  }
}

}  // namespace kavit
