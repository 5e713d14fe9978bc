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
  if (net.ordered && !shortCutsBefore_.contains(&net)) shortCutsBefore_.emplace(&net, countShortCuts(net));
}

bool order_watch_t::takesNewShortCuts() const {
  return std::ranges::any_of(shortCutsBefore_,
                             [&](const auto& net) { return countShortCuts(*net.first) > net.second; });
}

}  // namespace kavit
