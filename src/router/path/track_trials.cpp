/*
 * Prices straight tracks of the current net on one layer, and counts the waiting pins that they
 * crowd. lookAround gathers obstacles, outlines and pins near an area; tryTrack judges by these
 * lists, gathers anew when a track leaves that area, and remembers every answer. A single track
 * item is reshaped for the trials. Known answers are not priced again, so the board must not
 * change while an object is in use.
 */
#include "router/path/track_trials.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/items/create_item.h"
#include "geometry/coordinate.h"
#include "router/path/waiting_pins.h"
#include "router/path/way_prices.h"
#include "router/search/crossing_prices.h"
#include "router/search/regions/rectangles.h"
#include "router/search/search.h"

namespace kavit {

namespace {

// Has no place yet: crossingPrice shapes it for each trial.
track_item_t trackOnLayer(const search_t& search, int layer) {
  design_t& design = search.design;
  net_t& net = *search.current.net;
  return trialTrack(design, net, {}, newTrackWidth(search, net, layer), layer);
}

}  // namespace

track_trials_t::track_trials_t(search_t& search, int layer, const box_t& area)
    : search_(search),
      track_(trackOnLayer(search, layer)),
      clearance_(itemPushClearance(search.design, track_).lower),
      pinReach_(waitingPinReach(search, search.current.fullWidth[static_cast<size_t>(layer)], layer)) {
  lookAround(area);
}

void track_trials_t::lookAround(const box_t& area) {
  seen_ = area;
  obstacles_.clear();
  outside_.clear();
  pins_.clear();
  std::vector<box_t> ownPads;
  design_t& design = search_.design;
  // Half the width is rounded up: a clearance of 8 and a width of 5 need 8 + 3 = 11, unless pins
  // reach farther.
  const coord_t farthest = std::max(clearance_ + (track_.width + 1) / 2, pinReach_);
  design.tree.visit(grownBox(area, farthest), track_.layers, [&](item_part_t& part) {
    item_t& item = *part.item;
    if (!part.displayUnit) {
      if (item.kind == item_kind_t::board_outline && part.selfContained)
        outside_.push_back({&item, part.box});
      return false;
    }
    if (isWaitingPin(item, search_.current.net)) pins_.push_back({&item, part.box});
    if (isPadKind(item.kind) && item.net() == search_.current.net) ownPads.push_back(part.box);
    if (itemsNeedCheck(design, item, track_, {}))
      obstacles_.push_back({&item, grownBox(part.box, clearance_)});
    return false;
  });
  if (design.options.reroute) ownPads.clear();  // what is laid again later keeps clear of all pins
  // Waits for the end of the visit, when all pads of the net are known. Until here reach holds the
  // pin's bare box, from which roomToLeave starts.
  for (neighbour_t& pin : pins_) pin.reach = roomToLeave(pin.reach, ownPads);
}

// Around a pin. On a side where a pad of the net crowds it already, only what comes nearer than that pad
// takes more of its room.
box_t track_trials_t::roomToLeave(const box_t& pin, const std::vector<box_t>& ownPads) const {
  const box_t whole = grownBox(pin, pinReach_);
  const coord_t half = (track_.width + 1) / 2;
  box_t room = whole;
  for (const box_t& pad : ownPads) {
    if (!boxesOverlap(whole, pad)) continue;
    for (int side = 0; side < 4; ++side) {
      // Take a pin whose far side is at 100, a reach of 20 and half a track of 3. A pad that
      // begins at 110 pulls the edge from 120 back to 110 + 3 - 1 = 112: a centre line at 113
      // comes no nearer than the pad, one at 112 does.
      const coord_t copper = sideOf(pin, side), taken = sideOf(pad, oppositeSide(side));
      coord_t& edge = sideOf(room, side);
      if (isFarSide(side) && taken >= copper) edge = std::min(edge, taken + half - 1);
      if (!isFarSide(side) && taken <= copper) edge = std::max(edge, taken - half + 1);
    }
  }
  return room;
}

const track_trial_t& track_trials_t::tryTrack(point_t from, point_t to) {
  // Direction matters: pins around the start are not counted, so the same track the other way
  // round is a trial of its own.
  const auto known = std::ranges::find_if(
      tried_, [&](const track_trial_t& trial) { return trial.from == from && trial.to == to; });
  if (known != tried_.end()) return *known;

  const box_t box = boxOfTwoPoints(from, to);
  if (!boxContains(seen_, box)) {
    // The new area includes the old one, so tracks tried there later need no further look.
    box_t area = seen_;
    extendBoxByBox(box, area);
    lookAround(area);
  }
  // What led here has paid for those that it came near already.
  const auto isCrowded = [&](const neighbour_t& pin) {
    return boxesOverlap(pin.reach, box) && !pointInBox(from, pin.reach);
  };
  const auto crowded = std::ranges::count_if(pins_, isCrowded);
  return tried_.emplace_back(from, to, crossingPrice(from, to), static_cast<int>(crowded));
}

int64_t track_trials_t::crossingPrice(point_t from, point_t to) {
  if (from == to) return 0;
  if (meetsClosedCopper(search_, from, to, track_.layers.low)) return BLOCKED_WAY;
  // The tests below read the shape and box of track_, so it has to be set first.
  shapeTrack(track_, {from, to}, track_.width);
  const auto beside = std::ranges::find_if(
      outside_, [from](const neighbour_t& outside) { return pointInBox(from, outside.reach); });
  if (beside != outside_.end() && !itemsSeparated(search_.design, track_, *beside->item)) return BLOCKED_WAY;
  int64_t price = 0;
  for (const neighbour_t& obstacle : obstacles_) {
    // The box has grown by the clearance already, so this cheap test spares most exact ones.
    if (!boxesOverlapStrictly(obstacle.reach, track_.box)) continue;
    if (itemsSeparated(search_.design, track_, *obstacle.item)) continue;
    // The namespace is needed, as the method's own name hides the function.
    price += kavit::crossingPrice(search_, *obstacle.item);
    // Stops at the limit, so the sum of many obstacles neither exceeds BLOCKED_WAY nor grows
    // without bound.
    if (price >= BLOCKED_WAY) return BLOCKED_WAY;
  }
  return price;
}

}  // namespace kavit
