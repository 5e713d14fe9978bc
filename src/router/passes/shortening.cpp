/*
 * Makes the routes of nets shorter, one net at a time, until nothing gives way or the rounds run
 * out. For each net a wiring is built from the board; runs are taken out and laid again on shorter
 * ways, then nodes are shifted, and the result goes back to the board as a checkpoint. Runs that
 * found nothing are remembered with the nets they met, across rounds. When one of those nets
 * becomes shorter, the run is forgotten and its own net gets another turn.
 */
#include "router/passes/shortening.h"

#include <algorithm>
#include <cstdlib>
#include <unordered_set>
#include <utility>

#include "design/items/board.h"
#include "design/items/delete_item.h"
#include "design/items/item_geometry.h"
#include "router/passes/shortening_nodes.h"
#include "router/passes/shortening_way.h"
#include "router/router.h"
#include "router/search/crossing_prices.h"
#include "router/search/rectangles.h"
#include "runtime/user_interface.h"

namespace kavit {

namespace {

constexpr int MOST_ROUNDS = 10;  // over all nets: each one that is tight leaves room for its neighbours

// A run that found no shorter way, and the nets that it met. Until one of them moves it need not try again.
struct stuck_run_t {
  // Compared point by point, along with the layer: a run with one corner elsewhere counts as new
  // and is tried again.
  std::vector<point_t> points;
  layer_t layer;
  std::unordered_set<const net_t*> inTheWay;
};

class net_shortening_t {
 public:
  net_shortening_t(design_t& design, net_t& net, std::vector<stuck_run_t>& stuck)
      : design_(design), net_(net), stuck_(stuck), wiring_(design, net) {}

  // Returns whether the net became shorter.
  bool run() {
    const net_checkpoint_t before = makeCheckpoint(net_);
    const size_t open = net_.connections.size();
    // Nodes are tried only after a pass over the runs has changed nothing, and a shifted node
    // sends the loop back to the runs. An interrupt ends both passes early, but what was found by
    // then is still laid.
    bool changed = false;
    while (tryRuns() || tryNodes()) changed = true;
    if (!changed) return false;
    for (design_events_t* listener : design_.listeners) listener->netChanging(net_);
    // The listeners must hear of the change before the net is replaced.
    restoreCheckpoint(design_, net_, wiring_.checkpoint());
    // Nothing comes apart, even where copper is joined in ways that the wiring does not know.
    const bool isJoined = net_.connections.size() <= open;
    if (!isJoined) restoreCheckpoint(design_, net_, before);
    for (item_t* connection : net_.connections) setObjectFixState(*connection, fix_state_t::held);
    return isJoined;
  }

 private:
  bool tryRuns() {
    bool changed = false;
    // The count is read anew each time, since laying a run changes the wiring.
    for (int i = 0; i < wiring_.wireCount() && !checkInterrupt(); ++i) {
      const wire_t& wire = wiring_.wire(i);
      if (wire.gone || !wire.movable || wire.settled) continue;
      const wire_run_t run = wiring_.runOf(i);
      if (!isStuck(run, wire.layer) && shorten(run, wire))
        changed = true;
      else
        wiring_.settle(run);
    }
    return changed;
  }

  bool tryNodes() {
    bool changed = false;
    for (int i = 0; i < wiring_.nodeCount() && !checkInterrupt(); ++i)
      changed |= shiftNode(design_, net_, wiring_, i);
    return changed;
  }

  bool isStuck(const wire_run_t& run, layer_t layer) const {
    return std::ranges::any_of(
        stuck_, [&](const stuck_run_t& stuck) { return stuck.layer == layer && stuck.points == run.points; });
  }

  // Takes a copy of one of the run's tracks: the wiring changes meanwhile.
  bool shorten(const wire_run_t& run, const wire_t wire) {
    // Has to come first: only with the run out does areJoined tell whether its ends hold together
    // without it. Every way out of this method then drops, puts back or replaces the run.
    wiring_.takeOut(run);
    if (wiring_.areJoined(run.from, run.to)) {  // it only closed a ring
      wiring_.drop(run);
      return true;
    }
    // The limit allows one bend fewer than the run has. With 4 points it has 2 bends, and the
    // price of 1 is added to its length; a straight run of 2 points has none, so its limit lies
    // one bend's price below its length.
    const double bends = static_cast<double>(run.points.size()) - 2;
    const way_request_t request{.net = net_,
                                .width = wire.width,
                                .layer = wire.layer,
                                .from = wiring_.shoreAt(run.from, wire.layer),
                                .to = wiring_.shoreAt(run.to, wire.layer),
                                .corners = cornersFor(run, wire),
                                .keepOff = turnedPadsOn(wire),
                                .limit = run.length + (bends - 1) * BEND_PRICE * wire.width};
    stuck_run_t stuck{run.points, wire.layer, {}};
    const std::optional<short_way_t> way = findShortWay(design_, request, stuck.inTheWay);
    // With several bends the limit lies above the run's length, so a way within it can still be
    // longer. Bends may not be saved at the cost of length.
    if (!way || lengthOf(way->points) > run.length) {
      wiring_.putBack(run);
      stuck_.push_back(std::move(stuck));
      return false;
    }
    wiring_.replace(run, way->from, way->to, way->points);
    return true;
  }

  // Those that the run has, and where it can turn first behind pads that are not open on all sides.
  std::vector<point_t> cornersFor(const wire_run_t& run, const wire_t& wire) const {
    std::vector<point_t> corners = run.points;
    for (const int end : {run.from, run.to}) {
      const wire_node_t& node = wiring_.node(end);
      if (node.sides == ALL_SIDES) continue;
      // Half the width is rounded up. For a pad from -20 to 20 around the node, a width of 9 and a
      // grid of 10, the box grows to 25 and snaps to 30, which gives corners 30 to each side of
      // the node.
      const box_t beyond =
          snapRectOutward(grownBox(node.stack->box, (wire.width + 1) / 2), design_.rules.trackGrid);
      const point_t at = node.at;
      corners.insert(corners.end(),
                     {{beyond.ll.x, at.y}, {at.x, beyond.ll.y}, {beyond.ur.x, at.y}, {at.x, beyond.ur.y}});
    }
    return corners;
  }

  // Tracks of the net pass them as if they were another's.
  std::vector<octagon_t> turnedPadsOn(const wire_t& wire) const {
    std::vector<octagon_t> shapes;
    for (const item_t* pad : wiring_.turnedPads()) {
      // Empty where the pad has no copper on this layer. The others grow by half the width,
      // because ways are checked by their centre line.
      octagon_t shape = octagonOf(*pad, wire.layer);
      if (shape.isEmpty()) continue;
      shape.grow(wire.width / 2.0);
      shapes.push_back(shape);
    }
    return shapes;
  }

  static double lengthOf(const std::vector<point_t>& points) {
    double length = 0;
    for (size_t i = 1; i < points.size(); ++i) length += pointDistanceD(points[i - 1], points[i]);
    return length;
  }

  design_t& design_;
  net_t& net_;
  std::vector<stuck_run_t>& stuck_;
  wiring_t wiring_;
};

// Nothing in the shortening checks a pin order or a partner in pass.pairs, so such nets stay as
// they are.
bool canChange(const router_t& router, const net_t& net) {
  return net.fixState == net_fix_t::free && !net.ordered && !router.pass.pairs.contains(&net);
}

}  // namespace

void shortenRoutes(router_t& router, const std::vector<net_t*>& nets) {
  if (router.design.options.angle == 90 || router.costs.alongLayersOnly()) return;
  struct turn_t {
    net_t* net;
    std::vector<stuck_run_t> stuck;
    bool isDue = true;
  };
  // Filled completely before the rounds, since each net's list of stuck runs is handed on by
  // reference.
  std::vector<turn_t> turns;
  for (net_t* net : nets)
    if (canChange(router, *net)) turns.push_back({net, {}});
  // If B was stuck at A and A becomes shorter, B loses that entry and is due again, in this round
  // if its turn is still to come, otherwise in the next.
  const auto changed = [&](const net_t* net) {
    for (turn_t& turn : turns)
      if (std::erase_if(turn.stuck, [&](const stuck_run_t& run) { return run.inTheWay.contains(net); }) > 0)
        turn.isDue = true;
  };
  for (int round = 0; round < MOST_ROUNDS; ++round) {
    for (turn_t& turn : turns) {
      if (checkInterrupt()) return;
      // Cleared before the run, so that a change noted after it can make the net due once more.
      if (!std::exchange(turn.isDue, false)) continue;
      const deferred_delete_t deferred(router.design);
      if (net_shortening_t(router.design, *turn.net, turn.stuck).run()) changed(turn.net);
    }
  }
}

}  // namespace kavit
