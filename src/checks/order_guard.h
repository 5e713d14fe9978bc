// Watches the nets with a pin order during a change that may reach any net, such as a push or a drag: their
// copper must not pass by more pins afterwards.
#pragma once

#include <unordered_map>

#include "design/editing/way_back.h"

namespace kavit {

class order_watch_t {
 public:
  explicit order_watch_t(const design_t& design) : design_(design) {}

  void netChanging(const net_t& net);  // before its first change
  bool passesMorePins() const;

 private:
  const design_t& design_;
  std::unordered_map<const net_t*, size_t> passedBefore_;
};

// The same with the way back.
class order_guard_t : public way_back_t {
 public:
  explicit order_guard_t(design_t& design) : way_back_t(design), watch_(design) {}

  void netChanging(net_t& net) override {
    way_back_t::netChanging(net);
    watch_.netChanging(net);
  }
  bool passesMorePins() const { return watch_.passesMorePins(); }

 private:
  order_watch_t watch_;
};

}  // namespace kavit
