// Counts attempts in a row that come no closer to a complete board. Quick ones may well be followed by a
// better one; long ones have hundreds of errors and will not, even when they settle a few of these.
#pragma once

#include <algorithm>
#include <cstdint>

#include "router/router.h"

namespace kavit {

class patience_t {
 public:
  patience_t(const router_t& router, int leastAttempts, int mostAttempts)
      : work_(router.search.work), least_(leastAttempts), most_(mostAttempts), workBefore_(work_) {}

  void note(int settled, bool isCrowded = false) {
    attempts_ = settled > 0 ? 0 : attempts_ + 1;
    workBefore_ = std::min(work_, workBefore_ + WORK_FOR_CONNECTION * settled);
    isLost_ = attempts_ >= most_ ||
              work_ - workBefore_ >= (attempts_ >= least_ && !isCrowded ? SOME_WORK : MUCH_WORK);
  }
  bool isLost() const { return isLost_; }

 private:
  static constexpr int64_t SOME_WORK = 1000000, MUCH_WORK = 2500000, WORK_FOR_CONNECTION = 100000;

  const int64_t& work_;
  int least_, most_, attempts_ = 0;
  int64_t workBefore_;
  bool isLost_ = false;
};

}  // namespace kavit
