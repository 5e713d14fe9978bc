#include "checks/order_guard.h"

#include <algorithm>

#include "checks/delay_check.h"
#include "checks/pin_order.h"
#include "design/design.h"

namespace kavit {

size_t order_watch_t::countShortCuts(const net_t& net) const {
  return countPassedPins(design_, net) + buildDelayCheck(design_, net).shortCuts.size();
}

void order_watch_t::netChanging(const net_t& net) {
  if (net.ordered && !before_.contains(&net))
    before_.emplace(&net, before_t{countShortCuts(net), countDelayViolations(design_, net)});
}

bool order_watch_t::takesNewShortCuts() const {
  return std::ranges::any_of(
      before_, [&](const auto& net) { return countShortCuts(*net.first) > net.second.shortCuts; });
}

bool order_watch_t::missesMoreDelays() const {
  return std::ranges::any_of(before_, [&](const auto& net) {
    return countDelayViolations(design_, *net.first) > net.second.missedDelays;
  });
}

}  // namespace kavit
