// What the routing dialogue of the editor holds beside the tool options, and takes back when it is cancelled.
#pragma once

#include <array>

#include "design/settings/tool_options.h"

namespace kavit {

struct route_options_t {
  std::array<bool, 5> flags{};
  int effort = 5;
};

// What the dialogue shows for smoothing: contour, errors, pushing, one without a name, re-route.
constexpr route_options_t SMOOTHING_OPTIONS{{false, false, false, false, true}, 10};

class route_dialogue_t {
 public:
  // For routing. Settings only keep them or those for smoothing, so this is where it begins after the latter.
  route_options_t options;

  void initRouteops(const tool_options_t& tools) {
    saved_ = options;
    savedSmoothing_ = tools.smoothing;
  }
  void discardRouteops(tool_options_t& tools) {
    options = saved_;
    tools.smoothing = savedSmoothing_;
  }

 private:
  route_options_t saved_;
  bool savedSmoothing_ = false;
};

// Which of three lists of the dialogue has an item, by the number in front of the first item of each.
struct in_lists_t {
  bool first, second, third;
};
constexpr in_lists_t whichList(int item, int first, int second, int third) {
  const auto isWithin = [item](int before, int length) { return item > before && item - before <= length; };
  return {isWithin(first, 10), isWithin(second, 10), isWithin(third, 3)};
}

}  // namespace kavit
