// Interaction states decide what an event does. A state has a handler for some kinds of event; an event is
// offered to the states on the stack, newest first, until one claims it. A drag or a modal dialogue pushes a
// state and pops it at its end. Which state handles or swallows what stands in state_table.cpp.
#pragma once

#include <functional>

#include "uif/events.h"

namespace kavit {
namespace uif {

enum class state_t {
  deliver = 0,
  windowBase = 1,
  dialogue = 2,
  palette = 3,
  scrollBars = 4,
  topBar = 5,
  menuPanes = 6,
  listSliderDrag = 7,
  optionMenuList = 8,
  buttonPress = 9,
  listArrowRepeat = 10,
  arrowRepeat = 11,
  sliderDrag = 12,
  titleBars = 13,
  sliderResize = 14,
  modalDialogue = 15,
  listEntryDrag = 16,
  titleButtonPress = 17,
  menuTracking = 18,
  optionMenuTracking = 19,
};

// Answers non-zero (or true) to claim the event.
using state_handler_t = std::function<int(const UIFevent_t&)>;

struct state_handlers_t {
  state_handler_t click, doubleClick, mouseDown, move, startDrag, endDrag, activate, update, close, input,
      chosen, abort;
};

// Gives a state its handlers, until UIFquit. Cells that only swallow events need none: the table has them.
void defineState(state_t state, state_handlers_t handlers);
bool isTopState(state_t state);
bool isStatePushed(state_t state);
// Takes a state off the stack wherever it stands: for an interaction whose owner vanishes under a newer one.
void removeState(state_t state);
// Empties the stack and pushes the states that always stand.
void pushStartUpStates();
void resetStates();

}  // namespace uif

void UIFpushState(uif::state_t state);
// Refused, with a line in the log, unless the state is the newest.
bool UIFpopState(uif::state_t state);

}  // namespace kavit
