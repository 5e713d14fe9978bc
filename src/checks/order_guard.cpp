/*
 * Compares the short cuts of ordered nets before and after a change, and takes the change back if
 * a net has gained some. The watch listens to the design and counts a net when its change is
 * announced, so it has to exist before the change starts.
 */
#include "checks/order_guard.h"

#include <algorithm>

#include "checks/delay_check.h"
#include "checks/pin_order.h"
#include "design/design.h"
#include "design/editing/way_back.h"
#include "design/items/board.h"

namespace kavit {

order_watch_t::order_watch_t(design_t& design) : design_(design) {
  design.listeners.push_back(this);
}

order_watch_t::~order_watch_t() {
  // The list holds pointers to the base class, so the comparison needs that type.
  std::erase(design_.listeners, static_cast<design_events_t*>(this));
}

size_t order_watch_t::countShortCuts(const net_t& net) const {
  return countPassedPins(design_, net) + buildDelayCheck(design_, net).shortCuts.size();
}

void order_watch_t::netChanging(net_t& net) {
  // Only the first announcement counts; later ones would measure a net that is already half
  // changed.
  if (net.ordered && !shortCutsBefore_.contains(&net)) shortCutsBefore_.emplace(&net, countShortCuts(net));
}

bool order_watch_t::takesNewShortCuts() const {
  return std::ranges::any_of(shortCutsBefore_,
                             [&](const auto& net) { return countShortCuts(*net.first) > net.second; });
}

bool changeWithoutShortCuts(design_t& design, std::initializer_list<net_t*> nets,
                            const std::function<void()>& change) {
  // Without ordered nets there is nothing to compare, which saves the way back.
  if (std::ranges::none_of(design.nets, [](const auto& net) { return net->ordered; })) {
    change();
    return true;
  }
  way_back_t wayBack(design);
  const order_watch_t orders(design);
  for (net_t* net : nets) tellNetChanging(design, *net);
  change();
  if (!orders.takesNewShortCuts()) return true;
  wayBack.take();
  return false;
}

}  // namespace kavit
