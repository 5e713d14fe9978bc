/*
 * Finds the point where a way from a search node enters a box on a layer, with its cost and delay
 * up to there. nodeEntryCost treats the kinds of nodes apart: seeds leave their item through a
 * window, via nodes may first shift along the layer they come from, and others start at their
 * entry point. seedReachCost prices the way from a real item directly, but for a marker it takes
 * the cheapest of the nodes that reached it. Where a distance has no cost there is no entry, and
 * the caller gets nullopt.
 */
#include "router/search/entry_costs.h"

#include <algorithm>

#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "router/search/delay_window.h"
#include "router/search/expansion.h"
#include "router/search/move_costs.h"
#include "router/search/search.h"
#include "router/search/vias/via_types.h"

namespace kavit {

namespace {

// From the seed's item through the window in which a track can leave it.
std::optional<entry_t> entryFromSeed(const search_t& search, const box_t& box, int layer,
                                     const search_node_t& seed) {
  const std::optional<box_t> item = itemTargetBox(*seed.origin);
  if (!item) return std::nullopt;
  const box_t window = centreLineRange(search, seed.box, seed.openSides, layer);
  // First brought towards the item, then towards the box, so that the track leaves at the part of
  // the window that is nearest to both.
  const box_t nearest = clampBoxInto(clampBoxInto(window, *item), box);
  const point_t exit = trackSnapPoint(search, nearest, *seed.origin, boxCentre(nearest));
  // The nearest point of the box, moved farther in if the way would arrive too early.
  const point_t entry = detourPoint(search, seed, clampedPoint(exit, box), box);
  const auto outside = distanceCost(search, exit, entry, layer);
  // The way within the item counts as well; otherwise leaving it far from its copper would look
  // free.
  const auto inside = windowDistanceCost(search, exit, *item, layer);
  if (!outside || !inside) return std::nullopt;
  int32_t cost = addCost(*outside, *inside);
  // The levels are those of crossing_t: 2 for another net in the way, 1 for a net that is routed
  // later in this pass.
  if (seed.conflict == 2) cost = addCost(cost, search.costs.errorCost);
  if (seed.conflict == 1) cost = addCost(cost, search.costs.ripupSelectedCost);
  return entry_t{entry, cost};
}

std::optional<entry_t> entryFromPoint(const search_t& search, const box_t& box, int layer,
                                      const search_node_t& node, const approach_t& from) {
  const point_t entry = detourPoint(search, node, clampedPoint(from.point, box), box);
  const auto cost = distanceCost(search, from.point, entry, layer);
  if (!cost) return std::nullopt;
  // Three parts: the track to the entry, the way up to the node, and what it took to get from the
  // node to the approach point.
  return entry_t{entry, addCost(addCost(*cost, node.cost), from.cost)};
}

// A region may have been reached by thousands of nodes. What it costs at least to come from one, but for less
// than a hundred that prices round off, tells which to weigh first, and which not at all.
class least_cost_t {
 public:
  least_cost_t(const search_t& search, const box_t& box, int layer)
      : layers_(search.design.layers),
        box_(box),
        direction_(layers_[layer].direction),
        wrongWay_(std::min(search.costs.wrongWayPercent, 1000)) {}

  // Must not come out above the real price by more than the rounding allows, or cheapestEntry
  // would skip a node that is cheaper.
  int64_t operator()(const search_node_t& node) const {
    // Lets seeds through to be priced properly, whatever the limit is.
    if (isSeed(node.kind)) return 0;
    const point_t nearest = clampedPoint(node.entry, box_);
    const int64_t x = std::abs(int64_t{nearest.x} - node.entry.x),
                  y = std::abs(int64_t{nearest.y} - node.entry.y);
    if (direction_ != 'X' && direction_ != 'Y') return node.cost;
    // A via may stand farther on along the layer that it comes from.
    const char from = isViaNode(node.kind) && node.origin ? layers_[node.origin->layers.low].direction : 'N';
    // Distances are then counted plainly, without the wrong-way percentage, since the via could
    // have moved in that direction on its own layer.
    if (from != direction_ && (from == 'X' || from == 'Y' || from == 'A' || from == 'U'))
      return node.cost + x + y;
    // On an X layer with 300 percent, a node of cost 40 that is 500 away in x and 250 in y gives
    // 40 + 500 + 2 * 300 = 1140. Dividing first rounds the surcharge down.
    return node.cost + (direction_ == 'X' ? x + y / 100 * wrongWay_ : y + x / 100 * wrongWay_);
  }

 private:
  const layer_table_t& layers_;
  const box_t& box_;
  const char direction_;
  const int64_t wrongWay_;
};

// Of equally cheap ones the first.
std::optional<entry_t> cheapestEntry(const search_t& search, const std::vector<search_node_t*>& nodes,
                                     const box_t& box, int layer) {
  // Works in two passes. The first finds the node with the lowest estimate and prices it, which
  // gives a tight limit at once; the second prices only nodes whose estimate does not exceed that
  // limit.
  const least_cost_t leastCost(search, box, layer);
  const search_node_t* promising = nullptr;
  int64_t least = 0;
  for (const search_node_t* node : nodes) {
    if (node->layer != layer) continue;
    const int64_t cost = leastCost(*node);
    if (promising && cost >= least) continue;
    promising = node;
    least = cost;
  }
  if (!promising) return std::nullopt;
  const std::optional<entry_t> fromPromising = nodeEntryCost(search, box, layer, promising);
  // Not one less, so that an earlier node of the same price is still found and wins. If the
  // promising node has no entry, the limit keeps out almost nothing.
  int64_t limit = fromPromising ? fromPromising->cost : INFINITE_COST;

  std::optional<entry_t> best;
  for (const search_node_t* node : nodes) {
    if (node->layer != layer || leastCost(*node) > limit) continue;
    const std::optional<entry_t> entry =
        node == promising ? fromPromising : nodeEntryCost(search, box, layer, node);
    if (!entry || (best && entry->cost >= best->cost)) continue;
    best = entry;
    // From here on only a strictly lower price is of interest, which keeps the first of equally
    // cheap nodes.
    limit = std::min<int64_t>(limit, entry->cost - 1);
  }
  // The estimate of the promising node may lie above its own price; the loop then skips it, and
  // this brings it back.
  return best ? best : fromPromising;
}

}  // namespace

std::optional<entry_t> nodeEntryCost(const search_t& search, const box_t& box, int layer,
                                     const search_node_t* node) {
  // Without a node the way starts in the box itself, at no cost.
  if (!node) return entry_t{boxCentre(box), 0};
  if (node->layer != layer) return std::nullopt;
  std::optional<entry_t> entry;
  if (isSeed(node->kind))
    entry = entryFromSeed(search, box, layer, *node);
  else if (isViaNode(node->kind))
    entry = entryFromPoint(search, box, layer, *node, lineNodeApproach(search, *node, box));
  else
    entry = entryFromPoint(search, box, layer, *node, {node->entry});
  if (!entry) return std::nullopt;
  // Still allowed, but as dear as an error, so that ways in time are preferred.
  if (node->tooLong) entry->cost = addCost(entry->cost, search.costs.errorCost);
  // A via node adds the delay of its via, from the layer it was reached on. For other nodes both
  // layers are the same.
  const int viaFrom = isViaNode(node->kind) && node->origin ? node->origin->layers.low : layer;
  entry->delay = segmentDelay(search, node->entry, entry->point, layer, viaFrom, layer, node->delayKey);
  return entry;
}

std::optional<entry_t> seedReachCost(const search_t& search, item_part_t& from, const box_t& box, int layer) {
  if (!isMarker(&from)) {
    const std::optional<box_t> item = itemTargetBox(from);
    if (!item || !from.layers.contains(layer)) return std::nullopt;
    // The centre of that part of the box that is nearest to the item.
    const point_t entry = boxCentre(clampBoxInto(box, *item));
    const auto cost = windowDistanceCost(search, entry, *item, layer);
    if (!cost) return std::nullopt;
    return entry_t{entry, *cost, distanceDelay(search, entry, clampedPoint(entry, *item), layer)};
  }
  return cheapestEntry(search, asMarker(from).nodes, box, layer);
}

point_t trackSnapPoint(const search_t& search, const box_t& window, const item_part_t& track, point_t at) {
  // Only tracks along x or y have ends worth snapping to; for other items the point stays.
  if (track.kind != item_kind_t::x_track && track.kind != item_kind_t::y_track) return at;
  const int layer = track.layers.low;
  const coord_t reach = search.design.options.contour ? search.current.halfWidth[track.layers.low]
                                                      : layerJogAllowance(search, layer);
  const line_t ends = itemEndPoints(*track.item);
  point_t best = at;
  std::optional<int32_t> bestCost;
  for (const point_t end : {ends.start, ends.end}) {
    // An end's coordinate is taken only if it lies in the window and is no farther away than the
    // reach.
    const auto near = [reach](coord_t value, coord_t wanted, coord_t low, coord_t high) {
      return low <= wanted && wanted <= high && std::abs(int64_t{wanted} - value) <= reach;
    };
    // Each coordinate is judged alone. With a reach of 10, a point at (100, 50) and an end at
    // (106, 90) give (106, 50), if the window allows it.
    const bool takesX = near(at.x, end.x, window.ll.x, window.ur.x);
    const bool takesY = near(at.y, end.y, window.ll.y, window.ur.y);
    if (!takesX && !takesY) continue;
    const point_t candidate{takesX ? end.x : at.x, takesY ? end.y : at.y};
    const auto cost = distanceCost(search, at, candidate, layer);
    // Of both ends the one that is cheaper to get to wins, and the start if they cost the same.
    if (!cost || (bestCost && *cost >= *bestCost)) continue;
    best = candidate;
    bestCost = cost;
  }
  return best;
}

approach_t lineNodeApproach(const search_t& search, const search_node_t& node, const box_t& box) {
  const box_t centres = clampBoxInto(viaCentres(node), box);
  const char direction = node.origin ? search.design.layers[node.origin->layers.low].direction : 'N';
  const bool anyWay = direction == 'A' || direction == 'U';
  const point_t nearest = clampedPoint(node.entry, centres);
  // The via can be shifted only along the direction of the layer it comes from. On an X layer,
  // with an entry at (0, 0) and centres from (50, 20) to (80, 40), it moves to (50, 0). Layers
  // marked A or U allow both directions; without an origin it stays at the entry.
  const point_t at{anyWay || direction == 'X' ? nearest.x : node.entry.x,
                   anyWay || direction == 'Y' ? nearest.y : node.entry.y};
  // The track to there runs on the layer that the via comes from.
  return {at, node.origin ? distanceCost(search, node.entry, at, node.origin->layers.low).value_or(0) : 0};
}

}  // namespace kavit
