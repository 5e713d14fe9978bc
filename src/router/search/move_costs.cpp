/*
 * Prices movement for the search: straight moves on one layer, ways between two points that may
 * change layer, and the least cost of reaching an item. The direction letter of a layer selects
 * the formula, and a letter without one means that there is no way. Lengths are computed in 64
 * bits and the sums saturated to 32. Via prices follow the share of the layers that a via spans;
 * they are added to the planar part, so the current net must be set before ways with paid vias are
 * priced.
 */
#include "router/search/move_costs.h"

#include <algorithm>

#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/search/current_net.h"
#include "router/search/search.h"

namespace kavit {

namespace {

// Directions on which a track runs along x, and along y, at the plain price.
constexpr int ALONG_X = 1 | 4 | 8, ALONG_Y = 2 | 4 | 8;

int64_t wrongWayPercent(const search_t& search) {
  // The cap keeps a wrong way from costing more than ten times its length.
  return std::min(search.costs.wrongWayPercent, 1000);
}

char directionOf(const search_t& search, int layer) {
  return search.design.layers[layer].direction;
}

gaps_t moveBetween(point_t from, point_t to) {
  // Widened before subtracting, because two coordinates far apart can differ by more than 32 bits
  // hold.
  return {std::abs(int64_t{to.x} - from.x), std::abs(int64_t{to.y} - from.y)};
}

// The cost of a way that starts on a layer of the first direction and ends on one of the second.
std::optional<int64_t> planarCost(const search_t& search, gaps_t move, char from, char to) {
  // Dividing first drops the part below a full hundred: 250 at 300 percent costs 600, not 750.
  // reach_costs_t rounds the same way and allows for it in least().
  const auto wrongWay = [&](int64_t length) { return length / 100 * wrongWayPercent(search); };
  const auto unbiased = [&](int64_t length) { return length / 100 * search.costs.unbiasedFactor; };
  switch (from) {
    case 'A':
    case 'P': {
      // Prices one axis by the second layer's direction alone, since the first layer favours
      // neither axis.
      const auto part = [&](int64_t length, char along, char across) {
        if (to == along) return length;
        if (to == across) return wrongWay(length);
        return to == 'U' ? unbiased(length) : length * search.costs.anyAngleFactor;
      };
      return part(move.x, 'X', 'Y') + part(move.y, 'Y', 'X');
    }
    case 'U':
      if (to == 'X') return move.x + unbiased(move.y);
      if (to == 'Y') return move.y + unbiased(move.x);
      return unbiased(move.x + move.y);
    case 'X':
      // Each axis can run along its own layer here, so nothing is paid for a wrong way.
      if (to == 'Y') return move.x + move.y;
      return move.x + (to == 'U' ? unbiased(move.y) : wrongWay(move.y));
    case 'Y':
      if (to == 'X') return move.x + move.y;
      return move.y + (to == 'U' ? unbiased(move.x) : wrongWay(move.x));
    default:
      return std::nullopt;
  }
}

// The smallest share among the via spans listed for the layer. It stays 1 when blind vias are off
// or no span is listed.
double layerSpanShare(const search_t& search, int layer) {
  double smallest = 1;
  if (search.design.rules.blindVias)
    for (const layer_span_t span : search.design.rules.viaSpans[static_cast<size_t>(layer)])
      smallest = std::min(smallest, spanFraction(search, span));
  return smallest;
}

}  // namespace

// On an X layer at 300 percent, a move of 1000 along and 250 across costs 1000 + 600 = 1600. A P
// layer allows only the move of no length, at no cost.
std::optional<int32_t> distanceCost(const search_t& search, point_t from, point_t to, int layer) {
  const auto [dx, dy] = moveBetween(from, to);
  switch (directionOf(search, layer)) {
    case 'X':
      return saturated(dx + dy / 100 * wrongWayPercent(search));
    case 'Y':
      return saturated(dy + dx / 100 * wrongWayPercent(search));
    case 'U':
      return saturated((dx + dy) / 100 * search.costs.unbiasedFactor);
    case 'A':
      return saturated((dx + dy) * search.costs.anyAngleFactor);
    case 'P':
      return dx + dy == 0 ? std::optional(0) : std::nullopt;
    default:
      return std::nullopt;
  }
}

std::optional<int32_t> pathCost(const search_t& search, point_t from, int fromLayer, point_t to,
                                int toLayer) {
  if (fromLayer != toLayer && !search.design.options.vias) return std::nullopt;
  const std::optional<int64_t> cost =
      planarCost(search, moveBetween(from, to), directionOf(search, fromLayer), directionOf(search, toLayer));
  if (!cost) return std::nullopt;
  if (fromLayer == toLayer) return saturated(*cost);
  // A change of layer pays for one via over exactly the layers between the two, however long the
  // way is.
  const double share = spanFraction(search, spanOf(fromLayer, toLayer));
  return saturated(*cost + scaledViaCost(search, *search.current.net, share));
}

// --- Reaching an item ---

reach_costs_t::reach_costs_t(const search_t& search, int layer, bool allowVia, bool freeVias)
    : direction_(directionOf(search, layer)),
      boardDirections_(search.design.layers.directionMask),
      wrongWay_(wrongWayPercent(search)),
      anyAngle_(search.costs.anyAngleFactor),
      unbiased_(search.costs.unbiasedFactor),
      viasAway_(search.costs.byEstimateAlone ? 1 : 2),
      costsItsLength_(wrongWay_ >= 100 && unbiased_ >= 100 && anyAngle_ >= 1) {
  const current_net_t& current = search.current;
  // With lazy vias, once the net's own vias are set, a layer without an entry has no via to leave
  // by. Its items are then priced as if vias were switched off.
  const bool noViaHere = current.ownViaSet && search.lazyVias && !current.vias[static_cast<size_t>(layer)];
  vias_ = allowVia && search.design.options.vias && !noViaHere;
  // With free vias the two via prices stay 0 while vias_ stays true, so other layers remain
  // reachable and only the way is paid.
  if (!vias_ || freeVias) return;
  ownVia_ = viaCostFromLayer(search, layer);
  fullVia_ = scaledViaCost(search, *current.net, 1);
}

int32_t reach_costs_t::operator()(gaps_t gaps, bool onLayer, int directions, double viaShare) const {
  const auto [x, y] = gaps;
  const int64_t both = x + y;
  // Without vias only items on this layer can be reached, and the layer's own direction sets the
  // price.
  if (!vias_) {
    if (!onLayer) return INFINITE_COST;
    switch (direction_) {
      case 'A':
        return saturated(both * anyAngle_);
      case 'U':
        return saturated(both / 100 * unbiased_);
      case 'P':
        return both == 0 ? 0 : INFINITE_COST;
      case 'X':
        return saturated(x + wrongWayCost(y));
      case 'Y':
        return saturated(y + wrongWayCost(x));
      default:
        return INFINITE_COST;
    }
  }
  const int64_t via = onLayer ? ownVia_ : static_cast<int64_t>(static_cast<double>(fullVia_) * viaShare);
  // Along the layer at the plain price; across it the wrong way, or on other layers.
  const auto biased = [&](int64_t along, int64_t across, int acrossDirections) {
    const int64_t wrongWay = wrongWayCost(across);
    int64_t elsewhere = across;
    // The target has no layer running across, so the way needs another via to come back from a
    // layer that does. If the board has no such layer either, only the wrong way is left.
    if (!(directions & acrossDirections))
      elsewhere = boardDirections_ & acrossDirections ? across + via : wrongWay;
    // Take 1000 along, 400 across at 300 percent, and a via of 500. The wrong way costs 1200. If
    // the item also has a layer running across, one via makes it 400 + 500, so the result is 1900.
    // Otherwise two vias make it 1400, the wrong way wins, and the result is 2200.
    return onLayer ? along + std::min(wrongWay, elsewhere + via)
                   : along + via + std::min(wrongWay, elsewhere);
  };
  switch (direction_) {
    case 'A':
      return saturated(onLayer ? both * anyAngle_ : both + viasAway_ * via);
    case 'U':
      return saturated(onLayer ? both / 100 * unbiased_ : both + viasAway_ * via);
    case 'P':
      return saturated(via + (directions & ALONG_X ? x : wrongWayCost(x)) +
                       (directions & ALONG_Y ? y : wrongWayCost(y)));
    case 'X':
      return saturated(biased(x, y, ALONG_Y));
    case 'Y':
      return saturated(biased(y, x, ALONG_X));
    default:
      return INFINITE_COST;
  }
}

int64_t reach_costs_t::wrongWayLength(int64_t cost) const {
  // The inverse of wrongWayCost, rounded up to the longest length still affordable: 700 at 300
  // percent gives 299, as 299 costs 600 and 300 already 900. At no charge for the wrong way there
  // is no limit.
  return wrongWay_ > 0 ? cost / wrongWay_ * 100 + 99 : INT32_MAX;
}

// Gives an outer limit for each axis on its own, so a gap within it may still cost too much. It
// must never be too small, or items that can be reached would be passed over; hence the larger of
// the ways with and without a via.
gaps_t reach_costs_t::farthestGaps(int32_t cost, double lowestViaShare) const {
  const int64_t budget = cost;
  int64_t afterVia = 0;  // what remains for the way when one via is paid
  if (vias_)
    afterVia =
        budget - std::min(ownVia_, static_cast<int64_t>(static_cast<double>(fullVia_) * lowestViaShare));
  const auto square = [&](int64_t onLayer) {
    const int64_t farthest = std::max({onLayer, afterVia, int64_t{0}});
    return gaps_t{farthest, farthest};
  };
  const int64_t across = std::max({wrongWayLength(budget), afterVia});
  switch (direction_) {
    case 'A':
      return square(anyAngle_ > 0 ? budget / anyAngle_ : INT32_MAX);
    case 'U':
      return square(unbiased_ > 0 ? budget / unbiased_ * 100 + 99 : INT32_MAX);
    case 'P':
      return vias_ ? square(wrongWayLength(budget)) : gaps_t{};
    case 'X':
      // Along the layer a unit of length costs a unit, so the budget itself is the limit.
      return {budget, across};
    case 'Y':
      return {across, budget};
    default:
      return {};
  }
}

std::optional<int32_t> itemReachCost(const search_t& search, const box_t& box, int layer,
                                     const item_part_t& item, bool allowVia) {
  const std::optional<box_t> target = itemTargetBox(item);
  if (!target) return std::nullopt;
  const layer_span_t layers = item.layers;
  const bool onLayer = layers.contains(layer);
  // The via need only reach the closer end of the item's span: for layers 2 to 4 that is 2 from
  // layer 0, and 4 from layer 6. On the item's own layer the value is not used.
  const int nearest = layer < layers.low ? layers.low : layers.high;
  const int32_t cost = reach_costs_t(search, layer, allowVia)(
      gapsBetween(box, *target), onLayer, spanDirectionMask(search.design.layers, layers),
      onLayer ? 0 : spanFraction(search, spanOf(layer, nearest)));
  return cost < INFINITE_COST ? std::optional(cost) : std::nullopt;
}

std::optional<int32_t> pointReachCost(const search_t& search, point_t at, int layer, const item_part_t& item,
                                      bool allowVia) {
  return itemReachCost(search, {at, at}, layer, item, allowVia);
}

std::optional<int32_t> windowDistanceCost(const search_t& search, point_t at, const box_t& box, int layer) {
  return distanceCost(search, at, clampedPoint(at, box), layer);
}

// --- Via costs ---

double spanFraction(const search_t& search, layer_span_t span) {
  const layer_table_t& layers = search.design.layers;
  // Without blind vias each via counts as going through the whole board. The second test also
  // prevents a division by zero.
  if (!search.design.rules.blindVias || layers.routingLayers == 0) return 1;
  return static_cast<double>(presentLayersInSpan(layers, span)) / layers.routingLayers;
}

int32_t scaledViaCost(const search_t& search, const net_t& net, double share) {
  const int32_t full = net.hasPlane ? search.costs.planeViaCost : search.costs.viaCost;
  return saturated(static_cast<int64_t>(share * full));
}

int32_t viaCostFromLayer(const search_t& search, int layer) {
  double share = 0;
  // Lazy vias take the lowest ratio recorded for the current net on this layer, and no record
  // means no via. Otherwise the spans in the design rules decide.
  if (search.lazyVias) {
    const auto& extents = search.current.vias[static_cast<size_t>(layer)];
    if (!extents) return INFINITE_COST;
    share = extents->lowestRatio;
  } else {
    share = layerSpanShare(search, layer);
  }
  return saturated(static_cast<int64_t>(share * search.costs.viaCost));
}

coord_t snapIntoRange(coord_t wanted, coord_t low, coord_t high, coord_t grid) {
  // The nearest grid line is pulled to the outermost lines inside the range: on a grid of 10,
  // wanted 41 within 12 to 38 becomes 40, then 30. A range without a grid line, such as 12 to 18,
  // leaves the nearest one as it is, so the result can lie outside the range.
  const coord_t nearest = nearGridCoord(wanted, grid);
  const coord_t first = gridAbove(low, grid), last = gridBelow(high, grid);
  return first <= last ? std::clamp(nearest, first, last) : nearest;
}

}  // namespace kavit
