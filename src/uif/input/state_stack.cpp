/*
 * Holds the stack of interaction states and each state's handlers, and offers events to them from
 * the newest down. A handler claims an event by its result; where a state has none, the table says
 * whether the event is swallowed. Handlers may push, pop or redefine states while offerToStates is
 * walking the stack.
 */
#include "uif/input/state_stack.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "runtime/program/log.h"
#include "uif/input/state_table.h"

namespace kavit {
namespace uif {
namespace {

struct states_t {
  std::array<state_handlers_t, STATE_COUNT> handlers;
  std::vector<state_t> stack;  // newest last
} states;

}  // namespace

void defineState(state_t state, state_handlers_t handlers) {
  states.handlers[static_cast<size_t>(state)] = std::move(handlers);
}

bool isTopState(state_t state) {
  return !states.stack.empty() && states.stack.back() == state;
}

bool isStatePushed(state_t state) {
  return std::ranges::count(states.stack, state) > 0;
}

void removeState(state_t state) {
  const auto newest = std::find(states.stack.rbegin(), states.stack.rend(), state);
  // next and base turn the reverse position into a forward one on the same element: in {a, b, a}
  // the last a goes.
  if (newest != states.stack.rend()) states.stack.erase(std::next(newest).base());
}

void pushStartUpStates() {
  using enum state_t;
  // The order matters: optionMenuList is asked first and deliver last.
  states.stack = {deliver,    windowBase, dialogue,  palette,       titleBars,
                  scrollBars, topBar,     menuPanes, optionMenuList};
}

void resetStates() {
  states = {};
}

int offerToStates(const UIFevent_t& event, int slot) {
  // Handlers push and pop states. One that is pushed meanwhile does not see this event.
  for (size_t level = states.stack.size(); level-- > 0;) {
    // Levels that handlers have popped meanwhile are passed over.
    if (level >= states.stack.size()) continue;
    const state_t state = states.stack[level];
    // A copy, so that the function survives if it redefines its own state or resets them all.
    const state_handler_t handler = handlerIn(states.handlers[static_cast<size_t>(state)], slot);
    if (const int result = handler ? handler(event) : swallows(state, slot, event.recordClass)) return result;
  }
  return 0;
}

}  // namespace uif

using namespace uif;

void UIFpushState(state_t state) {
  states.stack.push_back(state);
}

bool UIFpopState(state_t state) {
  if (isTopState(state)) {
    states.stack.pop_back();
    return true;
  }
  logPrintf("UIF INTERNAL ERROR : Could not pop state %d. Current is %d.\n", static_cast<int>(state),
            states.stack.empty() ? 0 : static_cast<int>(states.stack.back()));
  return false;
}

}  // namespace kavit
