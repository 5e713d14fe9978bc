// What each interaction state does with each kind of event, and what a class of viewport lets through.
#pragma once

#include <optional>

#include "uif/input/state_stack.h"

namespace kavit::uif {

inline constexpr int STATE_COUNT = 20;

// The place of an action type among the members of state_handlers_t; none for one that is not routed.
std::optional<int> slotOf(int action);
const state_handler_t& handlerIn(const state_handlers_t& handlers, int slot);
// Whether the state claims the event where it has no handler of its own.
bool swallows(state_t state, int slot, UIFrecordClass recordClass);

struct disposition_t {
  bool droppedUnderMenus = false;
  bool closesMenus = false;
  bool goesToParent = false;
};
disposition_t dispositionOf(UIFrecordClass recordClass, int slot);

// Offers the event to the states on the stack, newest first; the result is that of the last one asked.
int offerToStates(const UIFevent_t& event, int slot);

}  // namespace kavit::uif
