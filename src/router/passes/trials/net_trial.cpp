/*
 * Prices routing the way the search does and judges by it whether a change was worth making. A
 * trial keeps a running balance while items come and go, and compares the changed nets with what
 * was noted of them before. For a single net, qualityOf takes a picture of its state, and
 * isWorseThan compares a later picture with an earlier one, putting connections and rule errors
 * before cost.
 */
#include "router/passes/trials/net_trial.h"

#include <algorithm>
#include <cstdlib>

#include "checks/joined_by_touch.h"
#include "design/connectivity/net_walk.h"
#include "design/items/item_geometry.h"
#include "design/records/statistics.h"
#include "router/passes/net_errors.h"
#include "router/router.h"
#include "router/search/move_costs.h"

namespace kavit {

namespace {

// What the search would pay for a track or via, and a track's width for the corner at its end.
int64_t routingCost(const router_t& router, const item_t& item) {
  if (item.kind == item_kind_t::via)
    return scaledViaCost(router.search, *item.net(), spanFraction(router.search, item.layers));
  const line_t line = itemEndPoints(item);
  const int64_t dx = std::abs(int64_t{line.end.x} - line.start.x);
  const int64_t dy = std::abs(int64_t{line.end.y} - line.start.y);
  const double alongAxes = distanceCost(router.search, line.start, line.end, item.layers.low).value_or(0);
  // Scales the price along the axes down to the real length: with dx 30 and dy 40 a straight track
  // is 50 long, so it pays 50/70 of it. A track of no length gets 0 here instead of a division by
  // zero, and costs its width alone.
  const double share = dx + dy > 0 ? itemLength(item) / static_cast<double>(dx + dy) : 0;
  return static_cast<int64_t>(alongAxes * share) + asTrack(item).width;
}

bool isTrackOrViaOfNet(const item_t& item) {
  return isRouting(item.kind) && item.net();
}

// Of all tracks and vias of a net.
int64_t routingCost(const router_t& router, const net_t& net) {
  int64_t cost = 0;
  for (const item_t* item : itemsOf(net))
    if (isTrackOrViaOfNet(*item)) cost += routingCost(router, *item);
  return cost;
}

}  // namespace

// More of any of these faults makes a net worse, however much cheaper it is. Cost decides only if
// the net was clear before and neither a connection nor a delay error was settled: closing the
// last open connection may raise the cost from 500 to 900, but with the same number open that is
// worse.
bool net_quality_t::isWorseThan(const net_quality_t& before) const {
  // Routes that lead half of the way, or join pins by touch alone, are not to go.
  if (open > before.open || openLength > before.openLength || (open == before.open && apart > before.apart) ||
      delayViolations > before.delayViolations || wrongWay > before.wrongWay)
    return true;
  const bool settlesSomething =
      !before.isClear || open < before.open || delayViolations < before.delayViolations;
  // Pairs compare by price first, and the number of vias breaks a tie: {500, 3} is more than {500,
  // 2}.
  return !settlesSomething && cost > before.cost;
}

net_quality_t qualityOf(router_t& router, const net_t& net) {
  net_quality_t quality;
  // Reads the marks as they stand and checks nothing itself, so they must be up to date.
  quality.isClear = std::ranges::none_of(itemsOf(net), [](const item_t* item) { return item->errorMark; });
  quality.open = net.connections.size();
  quality.apart = countApart(router.design, net);
  for (const item_t* connection : net.connections) quality.openLength += itemLength(*connection);
  quality.delayViolations = net.delayViolations;
  const route_stats_t stats = netRouteStats(router.design, net);
  // Stays 0 where tracks may run in any direction, and so never counts against the net.
  if (router.costs.alongLayersOnly()) quality.wrongWay = stats.wrongWay;
  if (const layer_widths_t* widths = router.pass.fullWidthsOf(net))
    quality.narrow = narrowLength(makeCheckpoint(net), *widths);
  quality.cost = {routingCost(router, net), stats.vias};
  return quality;
}

net_trial_t::net_trial_t(router_t& router) : changed_nets_t(router.design), router_(router) {}

void net_trial_t::itemAdded(item_t& item) {
  if (!isTrackOrViaOfNet(item)) return;
  // What comes is paid and what leaves is refunded: removing 700 and adding 500 leaves 200 saved.
  saved_ -= routingCost(router_, item);
  // A handle and not a pointer, as the item may be deleted again before added() looks it up.
  added_.push_back(router_.design.store.handle(&item));
}

void net_trial_t::itemLeaving(item_t& item) {
  if (isTrackOrViaOfNet(item)) saved_ += routingCost(router_, item);
}

std::vector<item_t*> net_trial_t::added() const {
  std::vector<item_t*> items;
  for (const item_handle_t handle : added_) {
    item_t* item = router_.design.store.find(handle);
    if (item && item->indexed) items.push_back(item);
  }
  return items;
}

bool net_trial_t::keepsWidth(const changed_t& changed) const {
  const layer_widths_t* widths = router_.pass.fullWidthsOf(*changed.net);
  return !widths ||
         narrowLength(makeCheckpoint(*changed.net), *widths) <= narrowLength(changed.checkpoint, *widths);
}

bool net_trial_t::isSound() const {
  return std::ranges::all_of(changed(), [&](const changed_t& changed) {
    net_t& net = *changed.net;
    // Refreshes the delay errors that the next line compares. The clearance check comes last and
    // is skipped once anything before it fails, and the first unsound net ends the search.
    checkNetDelays(router_.design, net);
    return net.connections.empty() && net.delayViolations <= changed.delayViolations && keepsWidth(changed) &&
           checkNetClearance(router_, net);
  });
}

void net_trial_t::holdOpenConnections() const {
  for (const changed_t& changed : changed()) holdConnections(*changed.net);
}

}  // namespace kavit
