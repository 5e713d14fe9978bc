/*
 * Tells which records block an item that is about to be placed, and what it costs to cross them.
 * obstacleExtent asks itemBlocksRoute first, lets open items of the same net through and leaves
 * the rest to conflictPrice, which turns the state of the other item and its net into a level and
 * a price. The pad functions tell at which angles a turned pad may be entered. The trial functions
 * at the end build a track with trackOf and test it against the design; they read the net and its
 * widths from search.current, so that has to be set up before.
 */
#include "router/search/crossing_prices.h"

#include <algorithm>
#include <cmath>

#include "checks/clearance_check.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "geometry/coordinate.h"
#include "router/search/search.h"
#include "router/search/search_node.h"

namespace kavit {

namespace {

// tempTrackIsOpen compares only the level. A crossing of level 2 whose price has reached
// INFINITE_COST is therefore still one that can be moved away.
constexpr crossing_t IMPOSSIBLE{3, INFINITE_COST};

group_state_t stateOf(const item_t& item) {
  return item.group ? item.group->state : group_state_t::idle;
}

bool belongsToFixedNet(const item_t& item) {
  const net_t* net = item.net();
  return net && net->fixState != net_fix_t::free;
}

// The net was in the way before, or even the item.
int32_t repeatPrice(const search_t& search, const item_t& item) {
  // Multiplied in 64 bits and capped before the cast, as a count times a cost may exceed 32 bits.
  const int64_t byNet = int64_t{search.run.conflicts.timesOf(item.net())} * search.costs.repeatNetRipupCost;
  auto price = static_cast<int32_t>(std::min<int64_t>(byNet, INFINITE_COST));
  if (search.run.conflicts.hasItem(item)) price = addCost(price, search.costs.repeatItemRipupCost);
  return price;
}

// How far a pad or bond pad is turned beyond a multiple of 90 degrees.
float rotationPastQuarter(const item_t& item) {
  const bool isTurnable = item.kind == item_kind_t::pad || item.kind == item_kind_t::bond_pad;
  // The kind has to be tested before asPad is used. fmod keeps the sign: 100 gives 10, 270 gives 0
  // and -30 gives -30.
  return isTurnable ? std::fmod(asPad(item).angle, 90.0f) : 0;
}

track_item_t trackOf(const search_t& search, net_t& net, point_t from, point_t to, int layer) {
  return trialTrack(search.design, net, {from, to}, newTrackWidth(search, net, layer), layer);
}

}  // namespace

crossing_t conflictPrice(const search_t& search, const item_t& other) {
  const pass_costs_t& costs = search.costs;
  // Items that have to stay, and those closed to the route, get no price at all, whatever the pass
  // costs are.
  if (belongsToFixedNet(other) || isFixedOrHeld(other) || isClosedToRoute(other)) return IMPOSSIBLE;
  const net_t* net = other.net();
  // A selected net that is not handled yet gives level 1 and ripupSelectedCost. An item without a
  // net, or of a net that is handled or not selected, gives level 2 and errorCost.
  const bool routedLater = net && !net->handled && net->selected;
  crossing_t crossing{routedLater ? 1 : 2, routedLater ? costs.ripupSelectedCost : costs.errorCost};
  // A reference into the result: the additions below change what is returned.
  int32_t& price = crossing.price;
  price = addCost(price, repeatPrice(search, other));
  if (other.kind == item_kind_t::via) price = addCost(price, costs.viaRipupCost);
  if (other.fixState == fix_state_t::preroute) price = addCost(price, costs.prerouteRipupCost);
  // A current net with delay violations pays less for everything added so far: with a ripupDivisor
  // of 4, a price of 1000 becomes 250. The level stays as it is.
  if (search.current.net && search.current.net->delayViolations > 0)
    price = static_cast<int32_t>(std::min<double>(std::round(price / costs.ripupDivisor), INFINITE_COST));
  return crossing;
}

crossing_t obstacleExtent(const search_t& search, const item_part_t& part, const net_t* net,
                          item_kind_t placing) {
  if (isMarker(&part) || !itemBlocksRoute(search, part, placing)) return {};
  const item_t& item = *part.item;
  // With a null net, items without a net count as its own. Closed items of the same net go on to
  // conflictPrice, which finds them impossible to cross.
  if (item.net() == net && !isClosedToRoute(item)) return {};
  return conflictPrice(search, item);
}

bool itemBlocksRoute(const search_t& search, const item_part_t& part, item_kind_t placing) {
  const item_t& item = *part.item;
  // Decided before all else: an item of a pending group blocks even when obstacles are relaxed,
  // unless it lets the track pass or is an end of the route.
  if (stateOf(item) == group_state_t::pending) {
    // Ways out of a pin pass the track that comes in.
    const bool letsPass = isTrack(placing) && isTrack(part.kind) && item.sides == 0;
    return !letsPass && !isOwnRouteEnd(search, part);
  }
  const item_kind_t kind = part.kind;
  const auto isImmovable = [&] { return isFixedOrHeld(item) || belongsToFixedNet(item); };

  // Every record is in the way of a pad; with relaxed obstacles only those that are fixed in some
  // way or belong to a fixed net.
  if (placing == item_kind_t::pad || placing == item_kind_t::bond_pad)
    return !search.relaxedObstacles || item.fixState != fix_state_t::unfixed || belongsToFixedNet(item);
  if (placing == item_kind_t::via) {
    if (kind == item_kind_t::power_plane) return item.net() == search.current.net;
    // Relies on the order of the enumerators: kinds up to no_track_area let vias pass, except for
    // no_via_area. A new kind has to be put on the right side of these limits, here and for tracks
    // below.
    if (kind != item_kind_t::no_via_area && kind <= item_kind_t::no_track_area) return false;
    return !search.relaxedObstacles || isImmovable();
  }
  if (!isTrack(placing)) return false;
  if (kind <= item_kind_t::no_via_area && kind != item_kind_t::search_marker) return false;
  // Has to come before the relaxed case, or a fixed pad that the route is to end at would block
  // it.
  if (isOwnRouteEnd(search, part)) return false;
  if (search.relaxedObstacles) return isImmovable();
  return true;
}

// True means that the record does not block. Copper must be of the current net; for pads the net
// is not compared, the state of their group decides. In both cases a pending item counts only
// through parts that do not take route ends themselves.
bool isOwnRouteEnd(const search_t& search, const item_part_t& part) {
  const item_t& item = *part.item;
  const group_state_t state = stateOf(item);
  if (part.kind == item_kind_t::copper)  // routes end at the border of its solid parts
    return item.net() == search.current.net && !isClosedToRoute(item) &&
           (state != group_state_t::pending || !takesRouteEnds(part));
  if (!isPadKind(part.kind)) return false;
  const bool isEnd = !isClosedToRoute(item) && (state == group_state_t::source ||
                                                (state == group_state_t::pending && !padAtOddAngle(item)));
  return isEnd && !takesRouteEnds(part);
}

box_t spacingBox(const search_t& search, const item_part_t& part, item_kind_t kind, const net_t* net,
                 int layer) {
  if (isMarker(&part)) return part.box;
  const coord_t spacing = spacingBetween(search.design, part.kind, part.item->net(), kind, net, layer);
  // A negative spacing counts as 0, so the box never gets smaller than the part's.
  return grownBox(part.box, std::max(spacing, 0));
}

bool padAtOddAngle(const item_t& item) {
  // Such a pad is turned and has at least one side missing from its sides. angleShutsPad leaves
  // these pads out, so no pad is both.
  return item.sides != ALL_SIDES && rotationPastQuarter(item) != 0;
}

bool angleShutsPad(const item_t& item, int angle) {
  const float rotation = rotationPastQuarter(item);
  if (rotation == 0 || padAtOddAngle(item)) return false;
  // With an angle of 90 each pad that gets here is shut. With 45, one turned by 135 stays open, as
  // its rest is 45, while one turned by 30 is shut. Other angles shut none.
  return angle == 90 || (angle == 45 && std::abs(rotation) != 45);
}

bool padHasAngledExits(const search_t& search, const item_t& item) {
  return rotationPastQuarter(item) != 0 && !angleShutsPad(item, search.design.options.angle);
}

bool meetsClosedCopper(const search_t& search, point_t from, point_t to, int layer) {
  // Without a pin order marker nothing is closed off here, and a track without length never meets
  // anything.
  if (!search.run.pinOrderMarker || from == to) return false;
  design_t& design = search.design;
  net_t& net = *search.current.net;
  track_item_t track = trackOf(search, net, from, to, layer);
  return design.tree.visit(track.box, track.layers, [&](const item_part_t& part) {
    item_t& item = *part.item;
    if (item.net() != &net || !isClosedToRoute(item) || !(isTrack(item.kind) || isPadKind(item.kind)))
      return false;
    // Null for a pad that has no part on this layer; it is then not met.
    const item_part_t* copper = isTrack(item.kind) ? &item : partOnLayer(item, layer);
    // Tracks need their full spacing. For pads the room is 0, so only a distance below 0 counts
    // and a track may pass close by.
    const coord_t room = isTrack(item.kind) ? spacingBetween(design, track, item, layer) : 0;
    return copper && itemSeparation(track, *copper).distance < room;
  });
}

bool tempTrackIsClear(search_t& search, point_t from, point_t to, int layer, net_t* net) {
  // Without `net` the current net must be set. Closed copper is looked at only for the current
  // net.
  net_t& owner = net ? *net : *search.current.net;
  if (&owner == search.current.net && meetsClosedCopper(search, from, to, layer)) return false;
  track_item_t track = trackOf(search, owner, from, to, layer);
  return itemWithinArea(search.design, track) && itemIsClear(search.design, track, NEW_ROUTING);
}

bool tempTrackClearOfFixed(search_t& search, point_t from, point_t to, int layer) {
  track_item_t track = trackOf(search, *search.current.net, from, to, layer);
  return itemClearOfFixed(search.design, track);
}

bool tempTrackIsOpen(search_t& search, point_t from, point_t to, int layer) {
  if (!search.relaxedObstacles) return tempTrackIsClear(search, from, to, layer);
  track_item_t track = trackOf(search, *search.current.net, from, to, layer);
  // The prices do not matter here, only whether the other item could be moved away at all.
  const auto hasToStay = [&](const item_t& other) {
    return conflictPrice(search, other).level == IMPOSSIBLE.level;
  };
  return !meetsClosedCopper(search, from, to, layer) && itemWithinArea(search.design, track) &&
         !forEachConflict(search.design, track, hasToStay);
}

}  // namespace kavit
