// Ways out of a region between routing that can be pushed aside.
#include <bit>
#include <utility>

#include "design/design.h"
#include "geometry/coordinate.h"
#include "push/push_engine.h"
#include "router/search/crossing_prices.h"
#include "router/search/expansion.h"
#include "router/search/node_store.h"
#include "router/search/regions/rectangles.h"
#include "router/search/regions/region_exits.h"
#include "router/search/search.h"

namespace kavit {

namespace {

// The side on which a contact begins when the ring is followed from left over bottom and right to
// top; lastSide tells where it ends. Bottom and right together give 1 and 2. At least one bit must
// be set, or the loops run past the sides.
int firstSide(int sides) {
  // Around the upper left corner the ring runs from the top to the left side.
  if (sides == (LEFT | TOP)) return 3;
  int side = 0;
  while (!(sides & sideBit(side))) ++side;
  return side;
}
int lastSide(int sides) {
  if (sides == (LEFT | TOP)) return 0;
  int side = 3;
  while (!(sides & sideBit(side))) --side;
  return side;
}

bool givesWay(const search_t& search, const side_contact_t& contact) {
  return contact.kind == contact_kind_t::crossable && contact.item &&
         itemPushable(search.design, *contact.item->item);
}

// The room between two neighbours along the sides of a contact, when each keeps its distance.
box_t roomBetween(const search_t& search, const side_contact_t& contact, const side_contact_t& previous,
                  const side_contact_t& next, const box_t& region, int layer) {
  // A neighbour with an item counts with the spacing that a track of the current net has to keep
  // from it. Kinds from `entrance` on, and contacts without an item, count with their bare box.
  const auto keepOut = [&](const side_contact_t& neighbour) {
    if (!neighbour.item || neighbour.kind >= contact_kind_t::entrance) return neighbour.box;
    return spacingBox(search, *neighbour.item, item_kind_t::x_track, search.current.net, layer);
  };
  const int first = firstSide(contact.sides), last = lastSide(contact.sides);
  // On a side that runs 0..100, a previous neighbour kept clear up to 20 and a next one from 70 on
  // leave 20..70.
  const coord_t from = std::max(travelRange(keepOut(previous), first).to, travelRange(region, first).from);
  const coord_t to = std::min(travelRange(keepOut(next), last).from, travelRange(region, last).to);
  if (first == last) return stretchBox(region, first, {from, to});
  // Around a corner the room spans what is left of the first side after `from` and the last side
  // up to `to`.
  box_t room = stretchBox(region, first, {from, travelRange(region, first).to});
  extendBoxByBox(stretchBox(region, last, {travelRange(region, last).from, to}), room);
  return room;
}

}  // namespace

// Finds a stretch too tight for a track between two neighbours of which at least one can be
// pushed, and returns the room as it is before the push. `contact` is narrowed on the way, even if
// nothing is returned, so the caller passes a copy.
std::optional<box_t> roomByPushing(const search_t& search, const search_node_t& node, side_contact_t& contact,
                                   const side_contact_t& previous, const side_contact_t& next) {
  if (isMarker(previous.item) || isMarker(next.item) || previous.kind == contact_kind_t::free ||
      next.kind == contact_kind_t::free)
    return std::nullopt;
  int sides = contact.sides;
  if (std::popcount(static_cast<unsigned>(sides)) > 2) return std::nullopt;

  const box_t region = isMarker(node.marker) ? node.marker->box : node.box;
  if (isMarker(node.origin) && boxesOverlap(node.origin->box, contact.box)) {
    // Not back into where the search came from.
    for (int side = 0; side < 4; ++side) {
      // If the origin reaches farther out than the contact on a side, it lies beyond that side. A
      // contact at x 100 and an origin of 100..200 close the right side.
      const coord_t edge = sideOf(node.origin->box, side), own = sideOf(contact.box, side);
      if (isFarSide(side) ? edge > own : edge < own) sides &= ~sideBit(side);
    }
    if (sides == 0) return std::nullopt;
  }
  // A box that went around a corner would still reach along the side just dropped.
  if (std::has_single_bit(static_cast<unsigned>(sides))) {
    const int side = firstSide(sides);
    contact.box = stretchBox(region, side, travelRange(contact.box, side));
  }
  contact.sides = static_cast<uint8_t>(sides);
  if (previous.item && next.item && boxesOverlapStrictly(previous.item->box, next.item->box))
    return std::nullopt;
  if (!givesWay(search, previous) && !givesWay(search, next)) return std::nullopt;

  const int layer = node.layer;
  const box_t room = roomBetween(search, contact, previous, next, region, layer);
  const coord_t half = search.current.halfWidth[static_cast<size_t>(layer)];
  // Where a track fits already, there is nothing to push for.
  if (isEmptyBox(room) || rectFitsGrid(room, ALL_SIDES, search.design.rules.trackGrid, half))
    return std::nullopt;
  return room;
}

// Runs when the node is expanded, not when it is offered. The open sides shrink to those the push
// engine finds passable; if there are none, they stay as they were and the caller gives the node
// up.
bool tryPush(search_t& search, search_node_t& node) {
  // The stored number counts from 1, since 0 means that no push is due. Clearing it keeps the push
  // from being tried again.
  const box_t room = search.store->pushRooms[std::exchange(node.pushRoom, 0) - 1];
  const int layer = node.layer, sides = node.openSides;
  exit_test_t test;
  test.item = node.origin;
  test.rectangle = room;
  // For an open side, the box that a region would grow to through that side alone; for a closed
  // one, the bare room.
  for (int side = 0; side < 4; ++side) {
    test.grown[side] = room;
    if (sides & sideBit(side))
      test.grown[side] =
          growSearchRegion(search, makeSearchNode(node_kind_t::push, sideBit(side), room, layer, test.item));
  }
  if (isMarker(test.item))
    for (const search_node_t* entered : asMarker(*test.item).nodes) test.regionBoxes.push_back(entered->box);
  test.layer = layer;
  test.net = search.current.net;
  test.halfWidth = search.current.halfWidth[static_cast<size_t>(layer)];
  test.fullWidth = search.current.fullWidth[static_cast<size_t>(layer)];
  test.depthLimit = search.costs.pushLimit;
  const int open = pushableExitSides(search.push, test, sides);
  if (open != 0) node.openSides = static_cast<uint8_t>(open);
  return open != 0;
}

}  // namespace kavit
