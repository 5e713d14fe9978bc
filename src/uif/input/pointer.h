// Turns buttons and motion into mouse down, click, double click, start drag, end drag and move.
#pragma once

#include "uif/events.h"

namespace kavit::uif {

constexpr int DRAG_PIXELS = 10;  // a press that moves farther is a drag

int currentModifiers();
void setModifier(int bit, bool held);
// Where the pointer is in the focus's world: as it came, and as events carry it.
point_t rawPointer();
point_t eventPointer();
bool isButtonDown();

enum class button_change_t { pressed, released, doubleClicked };
void uifLeftButton(button_change_t change);
void rightButtonPressed();
// The pointer is now at this point of the focus's world.
void uifPointerMoved(point_t raw);
// The press has been held long enough to be a drag.
void uifHoldFired();

// A mouse down has just scrolled something under the pointer: the next move starts no drag.
void uifNoteScrollDuringPress();
// The press in hand no longer becomes a drag by being held.
void uifCancelHold();
// The next release makes no event.
void uifSwallowRelease();
// Nothing more comes of the press in hand.
void uifSpendPress();

void resetPointer();

}  // namespace kavit::uif
