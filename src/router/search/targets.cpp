/*
 * Collects the targets of the current net and gives search nodes their estimates: the least total
 * cost found from a node to one of them, together with that target. Collecting comes first, as
 * estimating relies on the list, the layer spans and the root cluster that it leaves behind.
 * Clusters are halved only when an estimate first needs their parts, so estimating reorders the
 * list and adds clusters that later estimates use again. If the list is empty, the estimate is the
 * cost so far.
 */
#include "router/search/targets.h"

#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "router/search/crossing_prices.h"
#include "router/search/entry_costs.h"
#include "router/search/expansion.h"
#include "router/search/move_costs.h"
#include "router/search/node_store.h"
#include "router/search/regions/rectangles.h"
#include "router/search/search.h"
#include "router/search/vias/via_types.h"

namespace kavit {

namespace {

using cluster_t = search_targets_t::cluster_t;
using reach_t = search_targets_t::reach_t;

// --- Collecting ---

uint32_t reachFor(const search_t& search, search_targets_t& targets, layer_span_t layers) {
  // Targets on the same layers share one entry. Callers keep its index rather than its address,
  // which would not survive growth of the list.
  const auto found = std::ranges::find(targets.reaches, layers, &reach_t::layers);
  if (found != targets.reaches.end()) return static_cast<uint32_t>(found - targets.reaches.begin());
  reach_t& reach = targets.reaches.emplace_back();
  reach.layers = layers;
  reach.directions = spanDirectionMask(search.design.layers, layers);
  const layer_span_t board = search.design.layers.range();
  for (int layer = board.low; layer <= board.high; ++layer) {
    if (layers.contains(layer)) continue;
    const auto at = static_cast<size_t>(layer);
    // Vias need to go only as far as the nearest layer of the target. For a target on layers 2 to
    // 3, layer 0 is charged for 0 to 2 and layer 5 for 3 to 5.
    reach.viaShare[at] = spanFraction(search, spanOf(layer, layer < layers.low ? layers.low : layers.high));
    // The lowest share over all spans keeps the search window wide enough for whichever target is
    // cheapest to reach from that layer.
    targets.lowestViaShare[at] = std::min(targets.lowestViaShare[at], reach.viaShare[at]);
  }
  return static_cast<uint32_t>(targets.reaches.size() - 1);
}

void addTarget(const search_t& search, item_part_t& part, search_targets_t& targets) {
  if (!part.selfContained || entrySides(part) == 0) return;
  const std::optional<box_t> box = itemTargetBox(part);
  if (!box) return;
  const uint32_t reach = reachFor(search, targets, part.layers);
  if (targets.reaches[reach].directions == 0) return;
  int32_t extraCost = part.errorMark ? search.costs.errorCost : 0;
  // A net with a pin order would rather end at a pin.
  if (isTrack(part.kind) && search.current.net->ordered) extraCost = addCost(extraCost, 1);
  targets.all.push_back({*box, part.box, &part, extraCost, reach});
}

bool canBeTarget(const search_t& search, const item_t& item) {
  if (item.kind == item_kind_t::connection) return false;
  // A special target shuts out every other item, and may itself be a junction, which is otherwise
  // refused.
  if (search.specialTarget) return search.specialTarget->item == &item;
  return item.kind != item_kind_t::junction;
}

// --- Clusters ---

void addCluster(search_targets_t& targets, uint32_t first, uint32_t count) {
  cluster_t& cluster = targets.clusters.emplace_back();
  cluster.first = first;
  cluster.count = count;
  for (uint32_t i = first; i < first + count; ++i) extendBoxByBox(targets.all[i].box, cluster.box);
}

// Halves a cluster across its longer side, by the centres of its targets.
void partCluster(search_targets_t& targets, uint32_t number) {
  // A copy, because adding the parts makes the list of clusters grow and may move it.
  const cluster_t whole = targets.clusters[number];
  const auto begin = targets.all.begin() + whole.first, end = begin + whole.count;
  box_t centres;
  for (auto target = begin; target != end; ++target) extendBoxByPoint(boxCentre(target->box), centres);
  // Widened to 64 bits, since the distance between two coordinates may not fit in 32.
  const bool alongX = int64_t{centres.ur.x} - centres.ll.x > int64_t{centres.ur.y} - centres.ll.y;
  const uint32_t half = whole.count / 2;
  // Moves targets within this cluster's own stretch only, so the ranges of other clusters stay
  // valid. Nine targets are parted into four and five.
  std::nth_element(begin, begin + half, end, [alongX](const search_target_t& a, const search_target_t& b) {
    const point_t p = boxCentre(a.box), q = boxCentre(b.box);
    return alongX ? p.x < q.x : p.y < q.y;
  });
  // Taken before the parts are added: the first gets this number and the second the next. Zero can
  // mean "not parted yet" because the root is number 0 and never a part.
  targets.clusters[number].parts = static_cast<uint32_t>(targets.clusters.size());
  addCluster(targets, whole.first, half);
  addCluster(targets, whole.first + half, whole.count - half);
}

// --- Estimating ---

// A target's total is what the node cost so far, what reaching the target costs at least, and what speaks
// against the node: that it opens away from the target, or is too narrow for the track.
class estimate_t {
 public:
  estimate_t(const search_t& search, search_node_t& node)
      : search_(search),
        targets_(*search.targets),
        node_(node),
        costs_(search, node.layer, true,
               node.kind == node_kind_t::smdVia || node.kind == node_kind_t::viaArea ||
                   node.kind == node_kind_t::crossingArea),
        from_(reachBox()) {
    setPenalties();
    if (const int32_t bound = searchBound(search); bound < INFINITE_COST) limitTo(bound);
  }

  // Visits the nearer one of two clusters first: whatever it finds makes the window smaller.
  void run() {
    // Each round takes one cluster and puts back two at most, and each level halves the count. A
    // 32-bit count allows about 32 levels, so 64 places are enough.
    std::array<uint32_t, 64> open;
    size_t count = 0;
    open[count++] = 0;
    while (count > 0) {
      const uint32_t number = open[--count];
      const cluster_t cluster = targets_.clusters[number];
      // Tested when taken off the stack and not when put there: targets tried in between may have
      // shrunk the window.
      if (isTooFar(cluster.box)) continue;
      if (cluster.count <= targets_.mostInCluster) {
        for (uint32_t i = 0; i < cluster.count; ++i) tryTarget(targets_.all[cluster.first + i]);
        continue;
      }
      if (cluster.parts == 0) partCluster(targets_, number);
      uint32_t near = targets_.clusters[number].parts, far = near + 1;
      if (distanceTo(targets_.clusters[far]) < distanceTo(targets_.clusters[near])) std::swap(near, far);
      // The last one in is the first one out, so the farther part goes in first.
      open[count++] = far;
      open[count++] = near;
    }
  }

 private:
  // Where the way on can start.
  box_t reachBox() const {
    const box_t entry{node_.entry, node_.entry};
    // A seed can leave its item anywhere along the joint, not just at its entry point, provided
    // that the item is on this layer.
    if (isSeed(node_.kind)) {
      const std::optional<box_t> item = itemTargetBox(*node_.origin);
      if (!item || !node_.origin->layers.contains(node_.layer)) return entry;
      return clampBoxInto(centreLineRange(search_, node_.box, node_.openSides, node_.layer), *item);
    }
    if (isViaNode(node_.kind)) return viaCentres(node_);
    return isSpecialNode(node_.kind) ? node_.box : entry;
  }

  void setPenalties() {
    const layer_info_t& layer = search_.design.layers[node_.layer];
    const coord_t half = search_.current.halfWidth[node_.layer];
    // At 150 percent a half width of 100000 gives 1000 * 150 = 150000. The percentage is capped,
    // so the penalty is at most ten times the half width.
    const int64_t across = int64_t{half} / 100 * std::min(search_.costs.wrongWayPercent, 1000);
    const int64_t least = search_.costs.estimateFloor;
    sideX_ = std::max(layer.runsAlongY() ? across : half, least);
    sideY_ = std::max(layer.runsAlongX() ? across : half, least);
    const int sides = layer.runsAlongX() ? LEFT_RIGHT : layer.runsAlongY() ? BOTTOM_TOP : 0;
    // Counts only on layers with a preferred direction, and only for tracks running that way.
    if (sides && !rectFitsGrid(node_.box, sides, search_.design.rules.trackGrid, half)) narrow_ = half;
  }

  // Only targets in the window can have a total up to this one.
  void limitTo(int32_t total) {
    // The via share is the lowest one for this layer, so no target that could still win falls
    // outside the window.
    const gaps_t gaps = costs_.farthestGaps(total - node_.cost, targets_.lowestViaShare[node_.layer]);
    const auto clamped = [](int64_t value) {
      return static_cast<coord_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
    };
    window_ = {{clamped(from_.ll.x - gaps.x), clamped(from_.ll.y - gaps.y)},
               {clamped(from_.ur.x + gaps.x), clamped(from_.ur.y + gaps.y)}};
  }

  // Whether what lies in the box cannot be better than the best target.
  bool isTooFar(const box_t& box) const {
    // The box test is cheap and comes first. A bound equal to the best total is rejected too, as a
    // tie improves nothing.
    return !boxesOverlap(box, window_) ||
           node_.cost + costs_.least(gapsBetween(from_, box)) >= node_.estimate;
  }

  int64_t distanceTo(const cluster_t& cluster) const {
    const gaps_t gaps = gapsBetween(from_, cluster.box);
    return gaps.x + gaps.y;
  }

  void tryTarget(const search_target_t& target) {
    if (isTooFar(target.box)) return;
    const reach_t& reach = targets_.reaches[target.reach];
    gaps_t gaps = gapsBetween(from_, target.box);
    int32_t approach = 0;
    // A via node has no fixed start: the best point on it depends on the target, so point, gaps
    // and the cost of getting there are worked out for each one.
    if (node_.kind == node_kind_t::via) {
      const approach_t from = lineNodeApproach(search_, node_, target.box);
      gaps = gapsBetween({from.point, from.point}, target.box);
      approach = from.cost;
    }
    const int32_t cost =
        costs_(gaps, reach.layers.contains(node_.layer), reach.directions, reach.viaShare[node_.layer]);
    const int64_t total =
        int64_t{node_.cost} + cost + approach + sidePenalty(target.copper) + narrow_ + target.extraCost;
    // The sum is made in 64 bits. What passes here is below the present estimate and therefore
    // fits in 32.
    if (total >= node_.estimate) return;
    node_.estimate = static_cast<int32_t>(total);
    node_.target = target.part;
    // Each better target tightens the window for all that follow.
    limitTo(node_.estimate);
  }

  // Nothing as soon as one open side faces the target, or where vias can stand right above it.
  int64_t sidePenalty(const box_t& copper) const {
    const box_t& box = node_.box;
    if (isSpecialNode(node_.kind) && boxesOverlap(box, copper)) return 0;
    // If the node opens left at x 100 and the copper starts at 300, that side faces away and costs
    // its penalty; copper starting at 50 costs nothing. With no open side the value stays
    // infinite, and no target can win.
    int64_t least = INFINITE_COST;
    if (node_.openSides & LEFT) least = std::min(least, box.ll.x < copper.ll.x ? sideX_ : 0);
    if (node_.openSides & BOTTOM) least = std::min(least, box.ll.y < copper.ll.y ? sideY_ : 0);
    if (node_.openSides & RIGHT) least = std::min(least, copper.ur.x < box.ur.x ? sideX_ : 0);
    if (node_.openSides & TOP) least = std::min(least, copper.ur.y < box.ur.y ? sideY_ : 0);
    return least;
  }

  const search_t& search_;
  search_targets_t& targets_;
  search_node_t& node_;
  const reach_costs_t costs_;
  const box_t from_;
  box_t window_{{INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX}};
  int64_t sideX_ = 0, sideY_ = 0, narrow_ = 0;
};

}  // namespace

// False means that the net has nothing to reach. True may also come with an empty list, when there
// were more targets than the limit allows; then estimates fall back to the cost alone.
bool collectTargets(search_t& search) {
  clearTargets(search);
  search_targets_t& targets = *search.targets;
  const cost_settings_t& settings = search.settings;
  for (const group_t* group = search.current.net->groups; group; group = group->next) {
    if (group->state != group_state_t::pending) continue;
    for (item_t* item = group->root; item; item = nextItemInGroup(*item)) {
      if (!canBeTarget(search, *item)) continue;
      addTarget(search, *item, targets);
      if (!isClosedToRoute(*item) && padHasAngledExits(search, *item))
        forEachShapePart(*item, [&](item_part_t& part) {
          if (part.shape) targets.turnedPads.push_back(&part);
          return false;
        });
      for (item_part_t* part : item->parts) addTarget(search, *part, targets);
      if (targets.all.size() <= static_cast<size_t>(settings.targetLimit)) continue;
      clearTargets(search);
      return true;
    }
  }
  if (targets.all.empty()) return false;
  constexpr uint32_t IN_CLUSTER = 8;
  const auto count = static_cast<uint32_t>(targets.all.size());
  // Below the threshold the limit equals the count, so the root is never parted and its targets
  // are simply tried in turn.
  targets.mostInCluster = count >= static_cast<uint32_t>(settings.targetTreeThreshold) ? IN_CLUSTER : count;
  addCluster(targets, 0, count);
  return true;
}

void clearTargets(search_t& search) {
  search_targets_t& targets = *search.targets;
  targets.all.clear();
  targets.turnedPads.clear();
  targets.clusters.clear();
  targets.reaches.clear();
  // One is the starting value for the minimum that is taken while spans are added.
  targets.lowestViaShare.fill(1);
}

void estimateToTarget(search_t& search, search_node_t& node) {
  node.target = nullptr;
  if (search.targets->all.empty()) {
    node.estimate = node.cost;
    return;
  }
  // Must be set before the estimate runs, which only ever lowers it. A node that costs more than
  // the bound keeps it and gets no target.
  node.estimate = INFINITE_COST;
  if (searchBound(search) >= node.cost) estimate_t(search, node).run();
}

}  // namespace kavit
