// The actions that an application has set on something: a window, a menu item, an icon, an event id.
#pragma once

#include <utility>
#include <vector>

#include "uif/types.h"

namespace kavit::uif {

class action_stack_t {
 public:
  void push(UIFaction_t action) { actions_.push_back(std::move(action)); }
  // Takes the newest away; false when there was none.
  bool pop() {
    if (actions_.empty()) return false;
    actions_.pop_back();
    return true;
  }
  bool empty() const { return actions_.empty(); }

  // Calls the actions, newest first, until one answers non-zero; the result is the last answer. An action may
  // change or destroy the stack and its owner.
  int call(int a, int b = 0, int c = 0, int d = 0) const {
    const std::vector<UIFaction_t> actions = actions_;
    for (auto action = actions.rbegin(); action != actions.rend(); ++action)
      if (const int result = (*action)(a, b, c, d)) return result;
    return 0;
  }

 private:
  std::vector<UIFaction_t> actions_;
};

}  // namespace kavit::uif
