// Watches the nets with a pin order during a change that may reach any net, such as a push or a drag: their
// copper must not touch itself so that the signal takes a shorter way.
#pragma once

#include <functional>
#include <initializer_list>
#include <unordered_map>

#include "design/items/design_events.h"

namespace kavit {

struct design_t;

class order_watch_t : design_events_t {
 public:
  explicit order_watch_t(design_t& design);
  order_watch_t(const order_watch_t&) = delete;
  order_watch_t& operator=(const order_watch_t&) = delete;
  ~order_watch_t() override;

  // Past more pins than before, or past more of the loops that give it time.
  bool takesNewShortCuts() const;

 private:
  void netChanging(net_t& net) override;
  size_t countShortCuts(const net_t& net) const;

  design_t& design_;
  std::unordered_map<const net_t*, size_t> shortCutsBefore_;
};

// Carries out a change, such as a push, that begins with these nets and may reach others. False when it has
// been taken back, since it would lead nets with a pin order past their own pins or loops.
bool changeWithoutShortCuts(design_t& design, std::initializer_list<net_t*> nets,
                            const std::function<void()>& change);

}  // namespace kavit
