// Ends walks along chains of items that run in a circle, which only a damaged net has.
#pragma once

#include <cstdint>

namespace kavit {

struct item_t;

class circle_guard_t {
 public:
  explicit circle_guard_t(const item_t& start) : mark_(&start) {}
  // To be asked for every item that the walk comes to: true once the walk repeats itself. The start counts.
  bool closedAt(const item_t* item) {
    if (item == mark_) return true;
    if (++steps_ == limit_) {
      mark_ = item;
      steps_ = 0;
      limit_ *= 2;
    }
    return false;
  }

 private:
  const item_t* mark_;
  uint64_t steps_ = 0, limit_ = 1;
};

}  // namespace kavit
