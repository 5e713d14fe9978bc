#include "router/passes/trials/net_trial.h"

#include <algorithm>
#include <cstdlib>

#include "design/connectivity/net_walk.h"
#include "design/items/item_geometry.h"
#include "router/passes/net_routing.h"
#include "router/router.h"
#include "router/search/move_costs.h"

namespace kavit {

namespace {

// What the search would pay for the net's routing, and a track's width for each corner.
int64_t routingCost(const router_t& router, const net_t& net) {
  int64_t cost = 0;
  for (const item_t* item : itemsOf(net)) {
    if (item->kind == item_kind_t::via)
      cost += scaledViaCost(router.search, net, spanFraction(router.search, item->layers));
    if (!isTrack(item->kind)) continue;
    const line_t line = itemEndPoints(*item);
    const int64_t dx = std::abs(int64_t{line.end.x} - line.start.x);
    const int64_t dy = std::abs(int64_t{line.end.y} - line.start.y);
    const double alongAxes = distanceCost(router.search, line.start, line.end, item->layers.low).value_or(0);
    if (dx + dy > 0)
      cost += static_cast<int64_t>(alongAxes * itemLength(*item) / static_cast<double>(dx + dy));
    cost += asTrack(*item).width;
  }
  return cost;
}

}  // namespace

net_trial_t::net_trial_t(router_t& router) : changed_nets_t(router.design), router_(router) {}

void net_trial_t::netChanging(net_t& net) {
  const size_t before = count();
  changed_nets_t::netChanging(net);
  if (count() > before) costBefore_ += routingCost(router_, net);
}

int64_t net_trial_t::saved() const {
  int64_t saved = costBefore_;
  for (const changed_t& changed : changed()) saved -= routingCost(router_, *changed.net);
  return saved;
}

bool net_trial_t::isSound() const {
  return std::ranges::all_of(changed(), [&](const changed_t& changed) {
    net_t& net = *changed.net;
    checkNetDelays(router_.design, net);
    return net.connections.empty() && net.delayViolations <= changed.delayViolations &&
           checkNetClearance(router_, net);
  });
}

void net_trial_t::holdOpenConnections() const {
  for (const changed_t& changed : changed()) holdConnections(*changed.net);
}

}  // namespace kavit
