/*
 * Shortens the tracks of one net on a wiring model, which reaches the board only through commit().
 * The basic step is rejoin: it takes a run out, looks for a cheaper way between the two parts that
 * remain, and puts in the new way or the old run. tighten repeats this for runs, and shifts nodes
 * when no run improves, until nothing changes. Places that failed go on the caller's stuck list
 * and are passed over while their points stay the same.
 */
#include "router/shortening/net_shortening.h"

#include <algorithm>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "router/router.h"
#include "router/search/crossing_prices.h"
#include "router/search/rectangles.h"
#include "router/shortening/node_shift.h"
#include "runtime/user_interface.h"

namespace kavit {

namespace {

// Tries to change what has these points, unless it is known to be stuck.
template <class Change>
bool tryPlace(std::vector<stuck_place_t>& stuck, const std::vector<point_t>& points, Change&& change) {
  // Only the same points in the same order match, so a place is tried again once one of its points
  // has moved.
  if (std::ranges::find(stuck, points, &stuck_place_t::points) != stuck.end()) return false;
  stuck_place_t place{points, {}};
  if (change(place.inTheWay)) return true;
  // Kept together with what was in the way. Nothing here takes entries off the list again.
  stuck.push_back(std::move(place));
  return false;
}

}  // namespace

net_shortening_t::net_shortening_t(const router_t& router, net_t& net)
    : design_(router.design),
      net_(net),
      directionsCount_(router.costs.wrongWayPercent > 100),
      wiring_(design_, net) {}

// Nodes get their turn only when a pass over the runs changes nothing, and after a shifted node
// the runs come first again. If the net has more open connections after the commit than before,
// everything is undone and no copper is reported as freed.
std::vector<copper_place_t> net_shortening_t::tighten(std::vector<stuck_place_t>& stuck) {
  const net_checkpoint_t before = makeCheckpoint(net_);
  const size_t open = net_.connections.size();
  bool changed = false;
  while (tryRuns(stuck) || tryNodes(stuck)) changed = true;
  if (!changed) return {};
  commit();
  if (net_.connections.size() <= open) return wiring_.freed();
  // Copper may be joined in ways that the wiring does not know.
  restoreCheckpoint(design_, net_, before);
  holdConnections(net_);
  return {};
}

// Listeners hear of the change while the net is still as it was. The wiring hands over its state
// as a checkpoint, so that restoring it puts the new tracks in place.
void net_shortening_t::commit() {
  for (design_events_t* listener : design_.listeners) listener->netChanging(net_);
  restoreCheckpoint(design_, net_, wiring_.checkpoint());
  holdConnections(net_);
}

bool net_shortening_t::tryRuns(std::vector<stuck_place_t>& stuck) {
  bool changed = false;
  for (int i = 0; i < wiring_.wireCount() && !checkInterrupt(); ++i) {
    const wire_t& wire = wiring_.wire(i);
    if (wire.gone || !wire.movable) continue;
    const wire_run_t run = wiring_.runOf(i);
    // A run is found from each of its wires; only the one with the lowest index stands for it.
    if (std::ranges::min(run.wires) != i) continue;
    // Each change is worth a corner at least, so that it comes to an end.
    const double limit = priceOf(run) - BEND_PRICE * wire.width;
    changed |= tryPlace(stuck, run.points, [&](auto& met) { return rejoin(run, {limit}, met).has_value(); });
  }
  return changed;
}

bool net_shortening_t::tryNodes(std::vector<stuck_place_t>& stuck) {
  bool changed = false;
  for (int i = 0; i < wiring_.nodeCount() && !checkInterrupt(); ++i) {
    if (!canShift(wiring_, i)) continue;
    // The points of all runs that meet at the node identify the place, so a change in one of them
    // makes it worth another try.
    std::vector<point_t> points;
    for (const int wire : wiring_.node(i).wires) {
      const wire_run_t run = wiring_.runOf(wire);
      points.insert(points.end(), run.points.begin(), run.points.end());
    }
    changed |= tryPlace(stuck, points, [&](auto& met) { return shiftNode(design_, net_, wiring_, i, met); });
  }
  return changed;
}

// Two points make no bend and five make three; each bend costs BEND_PRICE track widths on top of
// the length.
double net_shortening_t::priceOf(const wire_run_t& run) const {
  const double bends = static_cast<double>(run.points.size()) - 2;
  return run.length + bends * BEND_PRICE * wiring_.wire(run.wires.front()).width;
}

// Returns the length saved, or nothing if no way keeps within the limit; the wiring is then as
// before. The limit is on the price, bends included, so the saving can be negative if the wish
// allows more than the present price.
std::optional<double> net_shortening_t::rejoin(const wire_run_t& run, const wish_t& wish,
                                               std::vector<copper_place_t>& inTheWay) {
  const wire_t wire = wiring_.wire(run.wires.front());  // a copy: the wiring changes
  // Must come before partOf, which is to find what still hangs together without the run.
  wiring_.takeOut(run);
  const wire_part_t from = wiring_.partOf(run.from);
  if (from.holds[static_cast<size_t>(run.to)]) {  // it only closed a ring
    wiring_.drop(run);
    return run.length;
  }
  const wire_part_t to = wiring_.partOf(run.to);
  // Clamped before the cast, as a limit beyond MAXCOORD would not fit a coordinate.
  const auto reach = static_cast<coord_t>(std::clamp(wish.limit, 0., double{MAXCOORD}));
  // A way within the limit cannot start or end farther than that from the other part. With parts
  // at x 0..100 and 150..400 and a limit of 60, only shores at x 90..160 matter.
  const box_t between = boxOverlap(grownBox(from.box, reach), grownBox(to.box, reach));
  std::optional<short_way_t> best;
  double limit = wish.limit;
  for (const layer_t layer : design_.layers.order) {
    if (limit <= 0 || !isAlike(layer, wire.layer)) continue;
    const way_request_t request{.net = net_,
                                .width = wire.width,
                                .layer = layer,
                                .from = wiring_.shoreOf(from, layer, between),
                                .to = wiring_.shoreOf(to, layer, between),
                                .corners = cornersFor(run, wire),
                                .keepOff = turnedPadsOn(wire, layer),
                                .limit = limit,
                                .crossable = wish.crossable};
    if (request.from.empty() || request.to.empty()) continue;
    if (std::optional<short_way_t> way = findShortWay(design_, request, inTheWay)) {
      // Each layer has to beat the best price so far, so the last way found is the cheapest.
      limit = way->price;
      best = std::move(way);
    }
  }
  if (!best) {
    wiring_.putBack(run);
    return std::nullopt;
  }
  double length = 0;
  for (size_t i = 1; i < best->points.size(); ++i)
    length += pointDistanceD(best->points[i - 1], best->points[i]);
  wiring_.replace(run, *best);
  return run.length - length;
}

// Whether a track may change from one layer to the other and stay what it is.
bool net_shortening_t::isAlike(layer_t a, layer_t b) const {
  const auto width = [&](layer_t layer) {
    return netTrackWidth(design_, net_, layer, width_type_t::unnecked);
  };
  const auto kind = [&](layer_t layer) {
    const char direction = design_.layers[layer].direction;
    return direction == 'Y' && !directionsCount_ ? 'X' : direction;
  };
  return a == b || (kind(a) != 'N' && kind(a) == kind(b) && width(a) == width(b));
}

// Those that the run has, and where it can turn first behind pads that are not open on all sides.
std::vector<point_t> net_shortening_t::cornersFor(const wire_run_t& run, const wire_t& wire) const {
  std::vector<point_t> corners = run.points;
  for (const int end : {run.from, run.to}) {
    const wire_node_t& node = wiring_.node(end);
    if (node.sides == ALL_SIDES) continue;
    // Half the width, rounded up, takes the track's centre line clear of the pad: a width of 7
    // adds 4 on each side before the box is widened to the grid. A node with closed sides must
    // have a stack, since its box is read here.
    const box_t beyond =
        snapRectOutward(grownBox(node.stack->box, (wire.width + 1) / 2), design_.rules.trackGrid);
    const point_t at = node.at;
    corners.insert(corners.end(),
                   {{beyond.ll.x, at.y}, {at.x, beyond.ll.y}, {beyond.ur.x, at.y}, {at.x, beyond.ur.y}});
  }
  return corners;
}

// Tracks of the net pass them as if they were another's.
std::vector<octagon_t> net_shortening_t::turnedPadsOn(const wire_t& wire, layer_t layer) const {
  std::vector<octagon_t> shapes;
  for (const item_t* pad : wiring_.turnedPads()) {
    octagon_t shape = octagonOf(*pad, layer);
    // The pad has no shape on this layer.
    if (shape.isEmpty()) continue;
    // Grown by half the width, so that the way can be tested as a bare centre line.
    shape.grow(wire.width / 2.0);
    shapes.push_back(shape);
  }
  return shapes;
}

}  // namespace kavit
