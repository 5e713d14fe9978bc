// Watches the nets with a pin order during a change that may reach any net, such as a push or a drag: their
// copper must not touch itself so that the signal takes a shorter way.
#pragma once

#include <unordered_map>

#include "design/editing/way_back.h"

namespace kavit {

class order_watch_t {
 public:
  explicit order_watch_t(const design_t& design) : design_(design) {}

  void netChanging(const net_t& net);  // before its first change
  // Past more pins than before, or past more of the loops that give it time.
  bool takesNewShortCuts() const;

 private:
  size_t countShortCuts(const net_t& net) const;

  const design_t& design_;
  std::unordered_map<const net_t*, size_t> shortCutsBefore_;
};

// The same with the way back.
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

}  // namespace kavit
