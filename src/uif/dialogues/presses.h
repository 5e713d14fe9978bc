// What the pointer and the keys do in a dialogue.
#pragma once

#include "uif/types.h"

namespace kavit::uif {

// Defines the interaction states of dialogues.
void startPresses();
// A dialogue leaves the screen: no press or drag on it may stay pushed.
void endPressesOn(UIFdialogueId_t dialogueId);

}  // namespace kavit::uif
