#include "checks/order_guard.h"

#include <algorithm>

#include "checks/pin_order.h"
#include "design/design.h"

namespace kavit {

void order_watch_t::netChanging(const net_t& net) {
  if (net.ordered && !passedBefore_.contains(&net))
    passedBefore_.emplace(&net, countPassedPins(design_, net));
}

bool order_watch_t::passesMorePins() const {
  return std::ranges::any_of(
      passedBefore_, [&](const auto& net) { return countPassedPins(design_, *net.first) > net.second; });
}

}  // namespace kavit
