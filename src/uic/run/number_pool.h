// Numbers from 1 up that are used again, the one given back last first: for wait loops and unique processes.
#pragma once

#include <vector>

namespace kavit::uic {

class number_pool_t {
 public:
  int take() {
    if (free_.empty()) return ++highest_;
    const int number = free_.back();
    free_.pop_back();
    return number;
  }
  void giveBack(int number) {
    if (number > 0) free_.push_back(number);
  }

 private:
  int highest_ = 0;
  std::vector<int> free_;
};

}  // namespace kavit::uic
