#include "checks/order_guard.h"

#include <algorithm>

#include "checks/delay_check.h"
#include "checks/pin_order.h"
#include "design/design.h"
#include "design/editing/way_back.h"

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

namespace {

// Has the way back as well.
class order_guard_t : public way_back_t {
 public:
  explicit order_guard_t(design_t& design) : way_back_t(design), watch_(design) {}

  void netChanging(net_t& net) override {
    way_back_t::netChanging(net);
    watch_.netChanging(net);
  }
  bool takesNewShortCuts() const { return watch_.takesNewShortCuts(); }

 private:
  order_watch_t watch_;
};

}  // namespace

bool changeWithoutShortCuts(design_t& design, std::initializer_list<net_t*> nets,
                            const std::function<void()>& change) {
  if (std::ranges::none_of(design.nets, [](const auto& net) { return net->ordered; })) {
    change();
    return true;
  }
  order_guard_t guard(design);
  for (net_t* net : nets) guard.netChanging(*net);
  change();
  if (!guard.takesNewShortCuts()) return true;
  guard.take();
  return false;
}

}  // namespace kavit
