// The one place where the screen's messages arrive. It turns them into the bytes of the input, keeps track of
// the pointer, and lays a window out again when its size changes.
#pragma once

#include "screen/messages.h"

namespace kavit {

void winWindowProc(const screen::message_t& message);

// Keys go to the viewport under the pointer; with this on, to the window that has the keyboard.
void vddSetKeysFollowKeyboard(bool on);

}  // namespace kavit
