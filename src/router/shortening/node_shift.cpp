/*
 * Looks for a better spot for one node and redraws the tracks around it. The first wires of each
 * run that begins at the node are taken as arms, spots where new arms would cost less are listed,
 * and the cheapest one where every arm finds a clear way is used. When none fits, the search
 * starts again with longer arms. The wiring changes only once a spot is settled, but a via already
 * moves on the board for its trial and goes back if it lacks room.
 */
#include "router/shortening/node_shift.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/items/edit_item.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/shortening/short_way.h"

namespace kavit {

namespace {

constexpr size_t MOST_ARMS = 4;     // of a node that can move
constexpr size_t MOST_PLACES = 30;  // that are tried on the board
constexpr size_t MOST_WIRES = 5;    // of each arm that may give way to a new one

class node_shift_t {
 public:
  node_shift_t(design_t& design, net_t& net, wiring_t& wiring, int node, std::vector<copper_place_t>& met)
      : design_(design), net_(net), wiring_(wiring), node_(node), here_(wiring.node(node)), met_(met) {}

  // Longer arms may replace bends that shorter ones must keep. A round in which no run has a
  // further wire to give would only repeat the last one, so takeArms refuses it: with runs of 3, 1
  // and 2 wires, only the rounds for 1, 2 and 3 search.
  bool run() {
    for (size_t wires = 1; wires <= MOST_WIRES; ++wires)
      if (takeArms(wires) && findPlace()) return true;
    return false;
  }

 private:
  struct arm_t : wire_arm_t {
    point_t at;  // its end
    int sides;
    coord_t width;
    int layer;
  };
  struct place_t {
    point_t at;
    double price;
  };

  // Up to so many wires of each run that begins here. False when none is as long, or one leads back.
  bool takeArms(size_t most) {
    arms_.clear();
    length_ = price_ = 0;
    bool isNew = false;
    for (const int first : here_.wires) {
      const wire_run_t run = wiring_.runOf(first);
      if (run.from == run.to) return false;
      arm_t& arm = arms_.emplace_back();
      arm.wires = run.wires;
      // Puts the wires in order outwards from the node; the cut to `most` and the walk along the
      // arm rely on it.
      if (run.to == node_) std::ranges::reverse(arm.wires);
      // Has to be asked before the cut, after which the full length of the run is lost.
      isNew |= arm.wires.size() >= most;
      arm.wires.resize(std::min(arm.wires.size(), most));
      arm.end = node_;
      for (const int wire : arm.wires) {
        const point_t from = wiring_.node(arm.end).at;
        arm.end = wiring_.otherEnd(wire, arm.end);
        length_ += pointDistanceD(from, wiring_.node(arm.end).at);
      }
      const wire_t& track = wiring_.wire(first);
      arm.at = wiring_.node(arm.end).at;
      arm.sides = wiring_.node(arm.end).sides;
      arm.width = track.width;
      arm.layer = track.layer;
      // Wires in a row have one bend fewer than there are wires: three of them cost two bends on
      // top of their length.
      price_ += (static_cast<double>(arm.wires.size()) - 1) * BEND_PRICE * arm.width;
    }
    price_ += length_;
    return isNew;
  }

  bool findPlace() {
    for (const place_t& place : betterPlaces()) {
      // The via comes last because its trial changes the board, while the arms are only tested.
      // Each findTurn leaves its turn in the arm, and moveNode gets it from there.
      if (!std::ranges::all_of(arms_, [&](arm_t& arm) { return findTurn(arm, place.at); }) ||
          (here_.stack && !moveVia(place.at)))
        continue;
      wiring_.moveNode(node_, place.at, {arms_.begin(), arms_.end()});
      return true;
    }
    return false;
  }

  // Where lines in eight directions meet, from the ends of the arms and from where the node is.
  std::vector<place_t> betterPlaces() const {
    std::vector<place_t> places;
    const auto add = [&](int64_t x, int64_t y) {
      point_t at{static_cast<coord_t>(x), static_cast<coord_t>(y)};
      // Snapping comes before measuring, so that the price is that of the spot where the via would
      // land, and spots that snap together count once.
      if (here_.stack) at = nearGridPoint(at, design_.rules.viaGrid);
      double length = 0, bends = 0;
      for (const arm_t& arm : arms_) {
        if (at == arm.at) return;
        length += wayLength(at, arm.at);
        if (!isOneWay(at, arm.at)) bends += BEND_PRICE * arm.width;
      }
      const auto isKnown = [at](const place_t& place) { return place.at == at; };
      // Fewer bends cannot pay for a longer way, and the gain must be more than the price of one
      // bend. The first arm exists here, since takeArms returns false for a node without wires.
      const bool isBetter = length <= length_ && length + bends < price_ - BEND_PRICE * arms_[0].width;
      if (isBetter && std::ranges::none_of(places, isKnown)) places.push_back({at, length + bends});
    };
    std::vector<point_t> marks{here_.at};
    for (const arm_t& arm : arms_) marks.push_back(arm.at);
    for (const point_t a : marks) {
      for (const point_t b : marks) {
        if (a == b) continue;
        // `sum` and `difference` stand for the two diagonals through b. With a = (0, 0) and b =
        // (10, 4) they are 14 and 6, which gives (0, 4), (0, 14), (0, -6), (14, 0), (6, 0) and (3,
        // -3). The remaining crossings come up when a and b swap roles.
        const int64_t x = a.x, y = a.y, sum = int64_t{b.x} + b.y, difference = int64_t{b.x} - b.y;
        add(x, b.y);
        add(x, sum - x);
        add(x, x - difference);
        add(sum - y, y);
        add(difference + y, y);
        add((x + y + difference) / 2, (x + y - difference) / 2);
      }
    }
    std::ranges::stable_sort(places, {}, &place_t::price);
    if (places.size() > MOST_PLACES) places.resize(MOST_PLACES);
    return places;
  }

  // Stops at the first turn that works, so that arm.turn keeps it. The open sides belong to the
  // far end of the arm, which is why mayLeave is asked from there.
  bool findTurn(arm_t& arm, point_t at) const {
    return std::ranges::any_of(turnsBetween(at, arm.at), [&](point_t turn) {
      arm.turn = turn;
      return mayLeave(arm.sides, arm.at, turn, at) && isClear(arm, at, turn) && isClear(arm, turn, arm.at);
    });
  }
  bool isClear(const arm_t& arm, point_t from, point_t to) const {
    track_item_t track = trialTrack(design_, net_, {from, to}, arm.width, arm.layer);
    // A way of one piece has its turn at its end; the second piece then has no length and needs no
    // room.
    return from == to || isClear(track);
  }
  // The first thing that it meets is enough: while that stays there is no room.
  bool isClear(item_t& item) const {
    return !forEachConflict(design_, item, [&](const item_t& other) {
      if (const std::optional<copper_place_t> place = placeOf(other)) met_.push_back(*place);
      return true;
    });
  }

  // It keeps away from the other pads and vias of its net, too.
  bool moveVia(point_t to) {
    item_t& via = *here_.stack;
    for (design_events_t* listener : design_.listeners) listener->netChanging(net_);
    moveItemToPoint(design_, via, to);
    bool hasRoom = isClear(via);
    for (int i = 0; i < wiring_.nodeCount() && hasRoom; ++i)
      if (item_t* other = wiring_.node(i).stack; other && other != &via)
        hasRoom = itemsSeparated(design_, via, *other);
    if (hasRoom) return true;
    // here_.at is still the old place, because moveNode follows only when this succeeds.
    moveItemToPoint(design_, via, here_.at);
    return false;
  }

  design_t& design_;
  net_t& net_;
  wiring_t& wiring_;
  int node_;
  const wire_node_t& here_;
  std::vector<copper_place_t>& met_;
  std::vector<arm_t> arms_;
  double length_ = 0, price_ = 0;  // of the arms as they are
};

}  // namespace

bool canShift(const wiring_t& wiring, int node) {
  const wire_node_t& here = wiring.node(node);
  const size_t least = here.stack ? 2 : 3;
  if (here.wires.size() < least || here.wires.size() > MOST_ARMS || (here.stack && here.via < 0))
    return false;
  return std::ranges::all_of(here.wires, [&](int wire) { return wiring.wire(wire).movable; }) &&
         wiring.turnedPads().empty();  // its tracks might touch them
}

// When this returns false, the wiring is as before and a via is back in its place, but `met` may
// have grown.
bool shiftNode(design_t& design, net_t& net, wiring_t& wiring, int node, std::vector<copper_place_t>& met) {
  return node_shift_t(design, net, wiring, node, met).run();
}

}  // namespace kavit
