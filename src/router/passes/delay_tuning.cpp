/*
 * Lengthens the tracks of a net whose signal reaches pins too early. Errors are measured over the
 * delay tree, loops that the signal bypasses are cut, and then straight tracks are replaced by
 * ways with loops, beginning with the pin that is reached first. Every change is a trial: a
 * checkpoint is taken, the new net restored, the errors measured again, and the old net put back
 * if the result is not accepted. The other functions use the same measurement to report the missed
 * time, or the first early pin with the length it would need.
 */
#include "router/passes/delay_tuning.h"

#include <algorithm>
#include <functional>
#include <unordered_set>

#include "checks/delay_check.h"
#include "checks/delay_rules.h"
#include "checks/pin_order.h"
#include "design/connectivity/circle_guard.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "router/passes/bypassed_loops.h"
#include "router/passes/track_loops.h"
#include "router/passes/trials/net_checkpoint.h"
#include "router/router.h"

namespace kavit {

namespace {

// Holds for the cutting of loops and for the delaying of pins separately.
constexpr int MOST_CHANGES = 100;
constexpr double ROUNDED_OFF = 1e-6;  // of a delay

struct early_pin_t {
  item_t* pad;
  item_t* source;
  double at = 0, missing = 0;
};

struct delay_errors_t {
  int count = 0, ofOrder = 0;
  double missing = 0, excess = 0;  // time, over all pins
  std::vector<early_pin_t> early;  // those near the source first: what is behind them gets later, too

  bool isBetterThan(const delay_errors_t& other) const {
    // Less missing time is required, and nothing else may get worse. Going from 5 to 4 missing is
    // better while the excess stays at 0, but not if it rises to 0.5.
    return count <= other.count && ofOrder <= other.ofOrder && missing < other.missing - ROUNDED_OFF &&
           excess < other.excess + ROUNDED_OFF;
  }
};

// When the signal may be there, by the pin's own rule and by those between pin orders.
double earliestTime(const delay_check_state_t& tree, const delay_node_t& node) {
  double earliest = node.pin ? node.pin->minDelay : 0;
  for (const delay_pair_t& pair : tree.pairs) {
    if (!pair.present) continue;
    const delay_order_t &first = tree.orders[static_cast<size_t>(pair.first)],
                        &second = tree.orders[static_cast<size_t>(pair.second)];
    // If the first order arrives by 100 and the second must be at least 20 behind, the second may
    // not come before 120.
    if (node.order == pair.second) earliest = std::max(earliest, first.maximum + pair.minimumRule);
    // The other way round: with the second at 200 and at most 50 between them, the first may not
    // come before 150.
    if (node.order == pair.first) earliest = std::max(earliest, second.maximum - pair.maximumRule);
  }
  return earliest;
}

item_t* rootAbove(const delay_check_state_t& tree, const delay_node_t& node) {
  const delay_node_t* at = &node;
  while (at->way.parent >= 0) at = &tree.nodes[static_cast<size_t>(at->way.parent)];
  return at->item;
}

delay_errors_t findErrors(design_t& design, net_t& net) {
  delay_errors_t errors;
  errors.count = countDelayViolations(design, net);
  errors.ofOrder = countOrderErrors(design, net);
  delay_check_state_t tree = buildDelayCheck(design, net);
  // Without a source there are no times, so only the two counts are filled in.
  if (tree.sources == 0) return errors;
  // The tree is read anew for each branch, so a pad can be listed more than once.
  forEachDelayBranch(tree, [&](const delay_check_state_t&) {
    for (const delay_node_t& node : tree.nodes) {
      if (!node.counts) continue;
      item_t* const source = rootAbove(tree, node);
      const double missing = earliestTime(tree, node) - node.minimum;
      if (missing > ROUNDED_OFF) {
        errors.missing += missing;
        // No track leads to a root, so it cannot be delayed: its missing time counts, but it is
        // not listed.
        if (source != node.item) errors.early.push_back({node.item, source, node.minimum, missing});
      }
      if (node.pin) errors.excess += std::max(0.0, node.maximum - node.pin->maxDelay);
    }
  });
  // The net's own limit is added once, after the branches.
  if (net.record->maxDelay > 0) errors.excess += std::max(0.0, tree.longest - net.record->maxDelay);
  std::ranges::stable_sort(errors.early, {}, &early_pin_t::at);
  return errors;
}

class delay_tuning_t {
 public:
  delay_tuning_t(const router_t& router, net_t& net)
      : design_(router.design), net_(net), board_(boardBox(router.search)) {}

  bool run() {
    errors_ = findErrors(design_, net_);
    if (errors_.early.empty()) return true;
    tellNetChanging(design_, net_);
    // Each cut changes the net, so the short cuts are looked for again every time.
    for (int changes = 0; changes < MOST_CHANGES && cutLoop(); ++changes) continue;
    // Pads that no track could help. After a success the search starts again at the earliest pin
    // that is not among them.
    std::unordered_set<const item_t*> done;
    for (int changes = 0; changes < MOST_CHANGES; ++changes) {
      const auto pin =
          std::ranges::find_if(errors_.early, [&](const early_pin_t& p) { return !done.contains(p.pad); });
      if (pin == errors_.early.end()) break;
      // The pin lies in the list of errors, which a success replaces. It may be read again only
      // after a failure, which leaves the list alone.
      if (!delay(*pin)) done.insert(pin->pad);
    }
    return errors_.early.empty();
  }

 private:
  // A loop that the signal does not go round: it stands where others may help. The longest comes first.
  bool cutLoop() {
    std::vector<short_cut_t> found = buildDelayCheck(design_, net_).shortCuts;
    std::ranges::stable_sort(found, std::greater(),
                             [](const short_cut_t& cut) { return cut.way - cut.length; });
    for (const short_cut_t& cut : found)
      if (const auto shorter = withoutLoop(design_, net_, cut)) return replaceBy(*shorter);
    return false;
  }
  bool replaceBy(const net_checkpoint_t& other) {
    const net_checkpoint_t before = makeCheckpoint(net_);
    restoreCheckpoint(design_, net_, other);
    delay_errors_t now = findErrors(design_, net_);
    // Missing time is not looked at here, since cutting a loop may well cost some and the delaying
    // comes afterwards. But no count may rise, and no connection may open.
    if (now.count > errors_.count || now.ofOrder > errors_.ofOrder || !net_.connections.empty()) {
      restoreCheckpoint(design_, net_, before);
      return false;
    }
    errors_ = std::move(now);
    return true;
  }

  // Tracks that lead to this pin alone come first, and of them the longest: it has the most room.
  std::vector<straight_track_t> tracksTo(const early_pin_t& pin) {
    struct found_t {
      straight_track_t track;
      bool isShared;
      double length;
    };
    // From here on the start side of each item leads towards the source, which the walk below
    // relies on.
    rerootAtItem(design_, *pin.source);
    std::vector<found_t> found;
    bool isShared = false;
    circle_guard_t circle(*pin.pad);
    for (item_t* at = pin.pad->start.first(); at && !circle.closedAt(at); at = at->start.first()) {
      // Stays set once a pad or a branch has been passed: whatever is nearer to the source feeds
      // others, too.
      isShared |= at->kind == item_kind_t::pad || at->end.size() > 1;
      if (isStraightTrack(at->kind) && !isOutOfReach(design_, *at))
        found.push_back({{asTrack(*at).edge, asTrack(*at).width, at->layers.low}, isShared, itemLength(*at)});
    }
    std::ranges::stable_sort(found, [](const found_t& a, const found_t& b) {
      // Own tracks of 30 and 80 and a shared one of 200 come as 80, 30, 200.
      return a.isShared != b.isShared ? b.isShared : a.length > b.length;
    });
    // Copies of the geometry, not items, since the caller restores checkpoints while it goes
    // through them.
    std::vector<straight_track_t> tracks;
    for (const found_t& f : found) tracks.push_back(f.track);
    return tracks;
  }

  // Whether the net is better than before.
  bool delay(const early_pin_t& pin) {
    const double missing = pin.missing;
    for (const straight_track_t& track : tracksTo(pin)) {
      const double perUnit = layerDelay(net_, track.layer);
      // Length on such a layer brings no time, and the division below needs a value above 0.
      if (perUnit <= 0) continue;
      // With 30 missing and 0.15 per unit, the way has to get 200 longer.
      const std::vector<point_t> way = wayWithLoops(design_, net_, track, board_, missing / perUnit);
      if (way.empty()) continue;
      const net_checkpoint_t before = makeCheckpoint(net_);
      restoreCheckpoint(design_, net_, withWay(before, track, way));
      delay_errors_t now = findErrors(design_, net_);
      // The first track that helps is taken, even if time is still missing; the pin then gets
      // another turn.
      if (now.isBetterThan(errors_)) {
        errors_ = std::move(now);
        return true;
      }
      restoreCheckpoint(design_, net_, before);
    }
    return false;
  }

  static net_checkpoint_t withWay(net_checkpoint_t net, const straight_track_t& track,
                                  const std::vector<point_t>& way) {
    const auto old = std::ranges::find_if(net.tracks, [&](const net_checkpoint_t::track_t& t) {
      return t.layer == track.layer && t.edge == track.edge;
    });
    // Copied before anything is added, as that may invalidate the iterator. The pieces keep the
    // other properties of the old track.
    net_checkpoint_t::track_t piece = *old;
    // A way over a, b, c, d turns the old track into a to b and adds b to c and c to d. Its first
    // point is taken to be the old start.
    old->edge.end = way[1];
    for (size_t i = 2; i < way.size(); ++i) {
      piece.edge = {way[i - 1], way[i]};
      net.tracks.push_back(piece);
    }
    return net;
  }

  design_t& design_;
  net_t& net_;
  const box_t board_;
  delay_errors_t errors_;
};

}  // namespace

bool tuneDelays(const router_t& router, net_t& net) {
  const bool mayChange = net.ordered && net.fixState != net_fix_t::fixed && net.connections.empty() &&
                         !router.costs.alongLayersOnly() && hasLeastDelays(net);
  // True also for a net that may not be changed or has no least delays, so it does not prove that
  // all times are met.
  return !mayChange || delay_tuning_t(router, net).run();
}

double missedTime(design_t& design, net_t& net) {
  const delay_errors_t errors = findErrors(design, net);
  // Errors of pin order are not in this sum.
  return errors.missing + errors.excess;
}

std::optional<early_signal_t> findEarlySignal(design_t& design, net_t& net) {
  const delay_errors_t errors = findErrors(design, net);
  if (errors.early.empty()) return {};
  const early_pin_t& pin = errors.early.front();
  rerootAtItem(design, *pin.source);
  circle_guard_t circle(*pin.pad);
  double length = 0, perUnit = 0;
  for (item_t* at = pin.pad->start.first(); at && !circle.closedAt(at); at = at->start.first()) {
    if (at->kind == item_kind_t::pad)
      return perUnit > 0 ? std::optional(early_signal_t{at, pin.pad, length + pin.missing / perUnit})
                         : std::nullopt;
    if (!isTrack(at->kind)) continue;
    length += itemLength(*at);
    // The slowest layer on the way counts, which gives the smallest extra length.
    perUnit = std::max(perUnit, layerDelay(net, at->layers.low));
  }
  return {};
}

}  // namespace kavit
