/*
 * Leads tracks out of pads that are turned at an angle and into them again, straight through the
 * middle of a side. Seeding puts a closed node on the pad's centre and offers open nodes at
 * several distances past the copper; entering goes the other way, from a free region to a turning
 * point and on to the centre as a target. Both take the geometry from turned_pad_t, test each
 * straight piece with a trial track and charge for pieces that are only possible when something
 * gives way. The closed nodes and their markers form the chain between the nodes, so each must be
 * stored before the next is made.
 */
#include "router/search/pad_exits.h"

#include <algorithm>
#include <cmath>

#include "checks/clearance_check.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "geometry/coordinate.h"
#include "geometry/placement_rotation.h"
#include "router/search/crossing_prices.h"
#include "router/search/delay_window.h"
#include "router/search/node_store.h"
#include "router/search/pad_part_cost.h"
#include "router/search/regions/free_rect_set.h"
#include "router/search/regions/rectangles.h"
#include "router/search/regions/region_exits.h"
#include "router/search/search.h"
#include "router/search/targets.h"

namespace kavit {

namespace {

// The two sides between which a direction points.
int sidesTowards(int angle) {
  // Expects 0 to 359 degrees, as exitAngleList delivers them: 200 / 90 is 2, which gives LEFT |
  // BOTTOM.
  constexpr int quadrants[] = {RIGHT | TOP, LEFT | TOP, LEFT | BOTTOM, RIGHT | BOTTOM};
  return quadrants[angle / 90 & 3];
}

class turned_pad_t {
 public:
  turned_pad_t(item_t& pad, const item_part_t& part)
      : exits_(padExitAngles(pad)), centre_(referencePoint(pad)) {
    // Without a shape the extent stays as it is, and exitPoint measures from the centre when it is
    // empty.
    if (!part.shape) return;
    outline_t outline = part.shape->outline;
    // Turning the outline back lets each side be measured along an axis, whatever the angle of the
    // pad.
    rotateSegments(outline, {0, 0}, -exits_.rotation);
    for (const edge_t& edge : outline) extendBoxByBox(edgeBoundingBox(edge), extent_);
  }

  int angle(int side) const { return exits_.angles[static_cast<size_t>(side)]; }
  point_t centre() const { return centre_; }
  const box_t& extent() const { return extent_; }
  // Where a track that leaves through the side is so far past the copper.
  point_t exitPoint(int side, coord_t past) const {
    // The angles of a mirrored pad have left and right exchanged, so the distance comes from the
    // opposite side of the extent. With copper up to 30 from the centre, 5 past it and an angle of
    // 60 degrees, the point lies 35 away, at about 17.5 and 30.3.
    const int measured = exits_.mirrored && side % 2 == 0 ? oppositeSide(side) : side;
    const double distance = isEmptyBox(extent_) ? past : std::abs(sideOf(extent_, measured)) + past;
    return {centre_.x + toCoord(distance * cosDegrees(angle(side))),
            centre_.y + toCoord(distance * sinDegrees(angle(side)))};
  }

 private:
  pad_exits_t exits_;
  point_t centre_;
  box_t extent_;  // of the copper around the centre, not turned
};

// Nets without a pin order start at tracks when that costs the same.
void preferTracks(const search_t& search, search_node_t& node) {
  // One unit is enough to lose a tie against a node without this surcharge, and too little to
  // outweigh a real difference in cost.
  if (!search.current.net->ordered) node.cost = addCost(node.cost, 1);
}

// Whether a track fits between two points, or would if routing gave way that may be ripped up.
struct trial_t {
  // clear implies possible. Possible alone means that the track crosses something, and whoever
  // uses it has to pay for the crossing.
  bool clear = false, possible = false;
};
trial_t tryTrack(search_t& search, point_t from, point_t to, int layer) {
  track_item_t track = trialTrack(search.design, *search.current.net, {from, to},
                                  search.current.fullWidth[static_cast<size_t>(layer)], layer);
  const auto isBeside = [&](point_t at) { return liesOutside(search.design, at, track.layers); };
  // One end may lie outside, but not both.
  if (!itemWithinArea(search.design, track) || (isBeside(from) && isBeside(to))) return {};
  if (tempTrackIsClear(search, from, to, layer)) return {true, true};
  const tool_options_t& options = search.design.options;
  return {false, !options.smoothing && options.errors && tempTrackClearOfFixed(search, from, to, layer)};
}
void payForCrossing(search_node_t& node, const crossing_t& crossing) {
  // Levels do not add up, prices do: the node keeps the worst level and pays for each crossing.
  node.conflict = static_cast<uint8_t>(std::max<int>(node.conflict, crossing.level));
  node.cost = addCost(node.cost, crossing.price);
}
void payForCrossing(const search_t& search, search_node_t& node) {
  payForCrossing(node, {2, search.costs.errorCost});
}

// From the pad's centre straight to a point, and on from there. Returns whether the way there is clear.
bool offerExit(search_t& search, search_marker_t& centre, const turned_pad_t& pad, int angle, point_t far,
               int layer) {
  // The result also tells offerExits whether to try farther out, so a crossing returns false
  // although its node was offered.
  const coord_t half = search.current.halfWidth[layer];
  const trial_t trial = tryTrack(search, pad.centre(), far, layer);
  if (!trial.possible) return false;

  search_node_t start =
      makeSearchNode(node_kind_t::diagonalStart, sidesTowards(angle), centre.box, layer, &centre);
  // Closed nodes are passed over by the open list: this one only links the pad to the far end,
  // from where the search goes on.
  start.closed = true;
  if (!enterFrom(search, centre, {pad.centre(), pad.centre()}, start)) return false;
  preferTracks(search, start);
  search_node_t* stored = pushSearchNode(search, start);
  if (!stored) return false;
  const box_t end = boxAround(far, half);
  // The store may hand back a node that it had already, and that one keeps its marker.
  if (!stored->marker) attachNodeToMarker(search, *stored, *makeFloodMarker(search, end, layer));

  search_node_t beyond =
      makeSearchNode(node_kind_t::diagonalEnd, sidesTowards(angle), end, layer, stored->marker);
  if (!enterFrom(search, *stored->marker, {far, far}, beyond)) return false;
  preferTracks(search, beyond);
  if (!trial.clear) payForCrossing(search, beyond);
  pushSearchNode(search, beyond, true);
  return trial.clear;
}

// Tracks that turn right behind a row of pins come closer than the pins are: some must run on before they
// turn.
void offerExits(search_t& search, search_marker_t& centre, const turned_pad_t& pad, int side, int layer) {
  // With a half width of 5 and a clearance of 10 the pitch is 20, and the points lie 5, 15, 35 and
  // 75 past the copper. All are on one line from the centre, so what blocks a nearer one blocks
  // the farther ones too, and the first that is not clear ends the row.
  const coord_t half = search.current.halfWidth[layer];
  const double pitch =
      2 * half + itemLayerClearance(search.design, item_kind_t::x_track, search.current.net, layer);
  for (const double pitches : {0.0, 0.5, 1.5, 3.5})
    if (!offerExit(search, centre, pad, pad.angle(side), pad.exitPoint(side, half + toCoord(pitches * pitch)),
                   layer))
      return;
}

}  // namespace

// In whole degrees from 0 to 359; the fraction is dropped. At a rotation of 30 the sides 0 to 3
// get 210, 300, 30 and 120, mirrored 330, 240, 150 and 60. A side that is not in `sides` keeps 0,
// which the callers take for no exit.
std::array<int, 4> exitAngleList(int sides, double rotation, bool mirrored) {
  std::array<int, 4> angles{};
  const double plain[] = {rotation + 180, rotation + 270, rotation, rotation + 90};
  const double turned[] = {360 - rotation, 630 - rotation, 540 - rotation, 450 - rotation};
  for (int side = 0; side < 4; ++side)
    if (sides & sideBit(side))
      angles[static_cast<size_t>(side)] =
          ((static_cast<int>((mirrored ? turned : plain)[side]) % 360) + 360) % 360;
  return angles;
}

// The rotation is negated for mirrored pads because it serves to turn the outline back.
// exitAngleList needs the plain angle instead, as its mirrored formulas contain the sign already.
pad_exits_t padExitAngles(const item_t& item) {
  const pad_item_t& pad = asPad(item);
  pad_exits_t exits{.rotation = pad.mirrored ? -pad.angle : pad.angle, .mirrored = pad.mirrored};
  const component_t* component = pad.component;
  if (pad.kind == item_kind_t::bond_pad) {
    exits.sides = ALL_SIDES;
  } else if (component && component->record && component->record->packageAlternate) {
    const auto& pins = component->record->packageAlternate->pins;
    if (pad.pin >= 0 && static_cast<size_t>(pad.pin) < pins.size())
      exits.sides = pins[static_cast<size_t>(pad.pin)].sideCode & ALL_SIDES;
  }
  exits.angles = exitAngleList(exits.sides, pad.angle, pad.mirrored);
  return exits;
}

bool seedOddAnglePad(search_t& search, item_t& pad) {
  return !forEachShapePart(pad, [&](item_part_t& part) {
    const turned_pad_t turned(pad, part);
    for (int layer = part.layers.low; layer <= part.layers.high; ++layer) {
      const coord_t half = search.current.halfWidth[static_cast<size_t>(layer)];
      // A half width of 0 marks a layer on which this net gets no track here.
      if (half == 0 || !itemRoutableOnLayer(search.design, pad, layer)) continue;
      if (!tempPointIsClear(search, turned.centre(), layer)) continue;
      const crossing_t own = padLayerPartCost(search, pad, layer);
      if (own.level >= BLOCKED) continue;
      const box_t box = boxAround(turned.centre(), half);
      search_node_t seed = makeSearchNode(node_kind_t::seed, ALL_SIDES, box, layer, &pad);
      // The centre itself is not expanded; the search leaves the pad only through the exits
      // offered below.
      seed.closed = true;
      if (!enterFrom(search, pad, box, seed)) continue;
      payForCrossing(seed, own);
      preferTracks(search, seed);
      if (search.delay.active) seed.delayKey += nodeDelay(search, seed);
      search_node_t* stored = pushSearchNode(search, seed, true);
      // A refused seed ends the work on this pad, remaining layers included.
      if (!stored) return true;
      if (!stored->marker) attachNodeToMarker(search, *stored, *makeFloodMarker(search, box, layer));
      for (int side = 0; side < 4; ++side)
        if (turned.angle(side) != 0) offerExits(search, asMarker(*stored->marker), turned, side, layer);
    }
    return false;
  });
}

void enterOddAnglePad(search_t& search, item_part_t& from, const box_t& region, item_part_t& target,
                      int sides, int layer) {
  item_t& item = *target.item;
  const crossing_t own = padLayerPartCost(search, item, layer);
  if (own.level >= BLOCKED) return;
  const item_part_t& record = target.shapeOwner ? *target.shapeOwner : target;
  const turned_pad_t pad(item, record.shape ? record : item);
  const coord_t half = search.current.halfWidth[layer];
  for (int side = 0; side < 4; ++side) {
    const int angle = pad.angle(side);
    // A track enters against the direction of the exit: an exit at 30 degrees points to RIGHT |
    // TOP, so the track runs to LEFT | BOTTOM, and one of these must be among `sides`.
    if (angle == 0 || (oppositeSides(sidesTowards(angle)) & sides) == 0) continue;
    const point_t exit = pad.exitPoint(side, half);
    const trial_t inside = tryTrack(search, exit, pad.centre(), layer);
    if (!inside.possible) continue;
    // From the region to where the track turns towards the pad.
    const box_t room = grownBox(region, -half);
    if (isEmptyBox(room)) continue;
    // The point of the room nearest to the exit. If the exit is inside the room already, there is
    // no outer piece to test.
    const point_t leave = clampedPoint(exit, room);
    const trial_t outside = leave == exit ? trial_t{true, true} : tryTrack(search, leave, exit, layer);
    if (!outside.possible) continue;

    search_node_t turn = makeSearchNode(node_kind_t::diagonalStart, oppositeSides(sidesTowards(angle)),
                                        boxAround(exit, half), layer, &from);
    turn.closed = true;
    if (!enterFrom(search, from, {exit, exit}, turn)) continue;
    search_node_t* stored = pushSearchNode(search, turn, true);
    if (!stored) return;
    const box_t centre = boxAround(pad.centre(), half);
    if (!stored->marker) attachNodeToMarker(search, *stored, *makeFloodMarker(search, centre, layer));

    search_node_t reached =
        makeSearchNode(node_kind_t::target, turn.openSides, centre, layer, stored->marker);
    reached.closed = true;
    if (!enterFrom(search, *stored->marker, {pad.centre(), pad.centre()}, reached)) continue;
    // Charged once, even if both pieces cross something. The price of the pad's own layer comes on
    // top.
    if (!inside.clear || !outside.clear) payForCrossing(search, reached);
    payForCrossing(reached, own);
    // Nothing is left to route from here, so the estimate is the cost itself; it has to be set
    // after the last surcharge.
    reached.estimate = reached.cost;
    reached.marker = reached.target = &target;
    pushSearchNode(search, reached, true);
  }
}

void enterTurnedPadsNear(search_t& search, item_part_t& from, const box_t& region, int layer) {
  // With a clearance of 8 and a half width of 4, pads whose copper box comes within 12 of the
  // region are tried. The box of the shape is relative to the pad's reference point and is moved
  // there first. Each pad in turnedPads must have a shape.
  const coord_t spacing = itemLayerClearance(search.design, item_kind_t::x_track, search.current.net, layer);
  // The region ends at that distance from whichever pad of a row reaches farthest.
  const box_t near = grownBox(region, spacing + search.current.halfWidth[layer]);
  for (item_part_t* pad : search.targets->turnedPads) {
    const point_t at = referencePoint(*pad->item);
    const box_t& shape = pad->shape->box;
    const box_t copper{{shape.ll.x + at.x, shape.ll.y + at.y}, {shape.ur.x + at.x, shape.ur.y + at.y}};
    if (pad->layers.contains(layer) && boxesOverlap(copper, near) &&
        itemPresentOnLayer(search.design, *pad->item, layer))
      enterOddAnglePad(search, from, region, *pad, ALL_SIDES, layer);
  }
}

// Relative to the reference point. Only the rotation is taken out, the mirroring stays.
box_t unturnedPadExtent(item_t& pad, const item_part_t& part) {
  return turned_pad_t(pad, part).extent();
}

// For a side without an exit the angle is 0, so the point lies in positive x from the centre,
// whatever the side.
point_t padSideExit(item_t& pad, const item_part_t& part, int side, coord_t past) {
  return turned_pad_t(pad, part).exitPoint(side, past);
}

}  // namespace kavit
