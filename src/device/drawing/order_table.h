// What the interpreter does for each opcode.
#pragma once

#include <array>

#include "device/drawing/order_actions.h"

namespace kavit::device {

enum order_manner_t : uint8_t {
  flushesFirst = 1,  // the shape path is drawn before the order acts
  actsOnce = 2,      // and not again for each further visible rectangle
  remaps = 4,        // stream units may mean other pixels afterwards
};

struct order_action_t {
  void (*act)(const interpreter_t& run, order16_t order) = nullptr;  // null: the order is stepped over
  unsigned manner = 0;
};

extern const std::array<order_action_t, 256> orderActions;

}  // namespace kavit::device
