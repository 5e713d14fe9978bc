/*
 * Keeps account of the delay of a connection while it is searched. setUpDelayWindow fills
 * search.delay from the pin order marker and has to run first. nodeDelay then gives a seed its
 * start, segmentDelay adds each further piece, and expectedDelay adds an estimate for the rest of
 * the way to a node's delayKey. That sum is compared with the window's limits, and detourPoint and
 * delaySearchArea turn what is missing or to spare into distances.
 */
#include "router/search/delay_window.h"

#include <algorithm>
#include <cmath>

#include "checks/delay_check.h"
#include "checks/delay_rules.h"
#include "design/items/item_geometry.h"
#include "design/records/component_pads.h"
#include "geometry/coordinate.h"
#include "geometry/grown_box.h"
#include "router/search/search.h"

namespace kavit {

namespace {

int64_t wayLength(point_t from, point_t to) {
  // The length along x plus that along y, in 64 bits so that differences of far coordinates do not
  // overflow.
  return std::abs(int64_t{to.x} - from.x) + std::abs(int64_t{to.y} - from.y);
}

layer_t endLayer(const design_t& design, const item_t& end) {
  if (end.kind != item_kind_t::pad || !asPad(end).component) return end.layers.low;
  // The comparison gives index 0 or 1, for the two sides a component may be on. Ends that are no
  // pads of a component take their lowest layer.
  return design.rules.componentLayers[componentSide(*asPad(end).component) != 0];
}

double quickestLayerDelay(const design_t& design, const net_t& net) {
  double quickest = 0;
  // A delay of 0 means no rule for the layer and must not win as the quickest. If no layer has
  // one, the result is 0.
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer)
    if (const double delay = layerDelay(net, layer); delay > 0 && (quickest == 0 || delay < quickest))
      quickest = delay;
  return quickest;
}

// How far a delay reaches; 0 when none is left.
int64_t reachOf(double delay, double perUnit) {
  // A delay of 10 at 0.5 per unit reaches 20. The cap at MAXCOORD comes before the cast, so a tiny
  // delay per unit cannot overflow it.
  return delay > 0 ? static_cast<int64_t>(std::min<double>(delay / perUnit, MAXCOORD)) : 0;
}

// The delay from a point on a layer to the end of the connection.
double delayToTarget(const search_t& search, point_t from, int layer) {
  const delay_window_t& window = search.delay;
  if (!window.target) return 0;
  return viaDelay(*search.current.net, layer, window.targetLayer) +
         distanceDelay(search, from, boxCentre(window.target->box), 0);
}

}  // namespace

void setUpDelayWindow(search_t& search, const group_t& source) {
  // Reset first, so that a run without a complete marker leaves the window inactive and no limit
  // of the last connection stays behind.
  delay_window_t& window = search.delay = {};
  item_t* const marker = search.run.pinOrderMarker;
  if (!marker || !marker->start.first() || !marker->end.first()) return;
  net_t& net = *source.net;
  window.active = true;
  for (int layer = 0; layer <= search.design.layers.last; ++layer)
    window.perUnit[static_cast<size_t>(layer)] = layerDelay(net, layer);
  // Without a rule for it the rest of a way is taken to run on the quickest layer.
  if (window.perUnit[0] == 0) window.perUnit[0] = quickestLayerDelay(search.design, net);

  item_t *from = marker->start.first(), *to = marker->end.first();
  if (const pad_item_t* pad = delaySourcePad(search.design, *marker)) {
    const line_t line = itemEndPoints(*marker);
    // This minimum still counts the connection itself. If it is 120 and the straight way between
    // the marker's ends takes 30, 90 is what comes before.
    const double before = netDelayRange(search.design, net, pad).minimum;
    // The connection's own part of it is what the search replaces.
    if (std::isfinite(before))
      window.delaySoFar = std::max(0.0, before - distanceDelay(search, line.start, line.end, 0));
    if (const pin_info_t* pin = pinInfoOf(*pad)) {
      // Each limit is taken over only in the matching mode. Without a delay source pad there are
      // no limits, but the window stays active and delays are still added up.
      if (search.run.waysWander) window.minimum = pin->minDelay;
      if (!search.waysMayBeSlow) window.maximum = pin->maxDelay;
    }
  }
  // The search starts in the source group, so the end that lies in it has to be `from` and the
  // other one the target.
  if (from->group != &source) std::swap(from, to);
  window.target = to;
  window.sourceLayer = endLayer(search.design, *from);
  window.targetLayer = endLayer(search.design, *to);
}

double distanceDelay(const search_t& search, point_t from, point_t to, int layer) {
  return search.delay.perUnit[static_cast<size_t>(layer)] * static_cast<double>(wayLength(from, to));
}

double segmentDelay(const search_t& search, point_t from, point_t to, int layer, int viaFrom, int viaTo,
                    double base) {
  // Without a window the base is dropped too, so that delays stay 0 throughout.
  if (!search.delay.active) return 0;
  return distanceDelay(search, from, to, layer) + viaDelay(*search.current.net, viaFrom, viaTo) + base;
}

double nodeDelay(const search_t& search, const search_node_t& seed) {
  if (!search.delay.active) return 0;
  // A seed starts with the delay in front of the connection, plus that of a via if it lies on
  // another layer than the source end.
  return viaDelay(*search.current.net, seed.layer, search.delay.sourceLayer) + search.delay.delaySoFar;
}

double expectedDelay(const search_t& search, const search_node_t& node) {
  if (!search.delay.active) return 0;
  return node.delayKey + delayToTarget(search, node.entry, node.layer);
}

bool delaySatisfied(const search_t& search, const search_node_t& node) {
  const delay_window_t& window = search.delay;
  if (!window.active || (!window.hasMinimum() && !window.hasMaximum())) return true;
  const double expected = expectedDelay(search, node);
  // Both limits are inclusive, which matches the strict comparisons in delayTooShort and
  // delayTooLong. Without a maximum the limit is infinite, so the second test holds by itself.
  return (!window.hasMinimum() || expected >= window.minimum) && expected <= window.maximum;
}

bool delayTooShort(const search_t& search, const search_node_t& node) {
  return search.delay.active && search.delay.hasMinimum() &&
         expectedDelay(search, node) < search.delay.minimum;
}

bool delayTooLong(const search_t& search, const search_node_t& node) {
  return search.delay.active && search.delay.hasMaximum() &&
         expectedDelay(search, node) > search.delay.maximum;
}

point_t detourPoint(const search_t& search, const search_node_t& node, point_t at, const box_t& box) {
  const delay_window_t& window = search.delay;
  if (!window.active || !window.hasMinimum()) return at;
  const double expected = node.delayKey + distanceDelay(search, node.entry, at, node.layer) +
                          delayToTarget(search, at, node.layer);
  if (expected >= window.minimum) return at;
  const double perUnit = window.perUnit[node.layer];
  // On a layer without a delay no length makes up for the missing time, so the way may go right to
  // the other side.
  const int64_t reach = perUnit > 0 ? reachOf(window.minimum - expected, perUnit) : MAXCOORD;
  // Only a coordinate that lies on the box's border is moved, inwards and at most to the opposite
  // side. In a box from 0 to 100 with a reach of 30, 0 becomes 30 and 100 becomes 70, while 40
  // stays.
  const auto moved = [reach](coord_t value, coord_t low, coord_t high) {
    if (value == high) return static_cast<coord_t>(std::max<int64_t>(low, value - reach));
    if (value == low) return static_cast<coord_t>(std::min<int64_t>(high, value + reach));
    return value;
  };
  return {moved(at.x, box.ll.x, box.ur.x), moved(at.y, box.ll.y, box.ur.y)};
}

std::optional<box_t> delaySearchArea(const search_t& search, const search_node_t& node, const box_t& region) {
  const delay_window_t& window = search.delay;
  const double perUnit = window.perUnit[node.layer];
  if (!window.active || (!window.hasMinimum() && !window.hasMaximum()) || perUnit <= 0 ||
      window.perUnit[0] <= 0)
    return std::nullopt;
  // Without a target the region takes the place of the straight way.
  const box_t direct = window.target ? boxOfTwoPoints(node.entry, boxCentre(window.target->box)) : region;
  const double expected = expectedDelay(search, node);
  const int64_t spare = window.hasMaximum() ? reachOf(window.maximum - expected, perUnit) : MAXCOORD;
  // Without a minimum this is 0, as window.minimum is then 0 and the delay expected is not below
  // it.
  const int64_t missing = reachOf(window.minimum - expected, perUnit);
  // Halved, since a way that goes out by some distance has to come back by it as well.
  search.news.delayFrameChanged(
      search, delay_frame_t{direct, static_cast<coord_t>(missing / 2), static_cast<coord_t>(spare / 2)});
  if (expected >= window.minimum) {
    if (spare == 0) return std::nullopt;
    return grownWithinRange(direct, spare);
  }
  // Room for a loop that makes up for half of what is missing, there and back.
  const int64_t clearance = search.design.spacing.trackClearance[node.layer];
  const int64_t width = search.current.fullWidth[node.layer];
  // With a clearance of 100, a width of 200 and 2000 missing, this is the larger of 700 and 1400.
  // The first value leaves room for a narrow loop even if little is missing.
  const int64_t wanted = std::max(3 * clearance + 2 * width, missing / 2 + 2 * clearance + width);
  // The loop must not use up more than is to spare. With 3000 to spare the 1400 above shrinks to
  // 1100; with very little the result is negative and counts as 0 below.
  const int64_t by = std::min(spare / 2 - 2 * clearance - width, wanted);
  box_t area = grownWithinRange({node.entry, node.entry}, std::max<int64_t>(by, 0));
  // However small the loop, the area covers the whole region.
  extendBoxByBox(region, area);
  return area;
}

}  // namespace kavit
