// From the keys of any X keyboard layout to key numbers and Latin-1 characters.
#pragma once

#include <X11/Xlib.h>

#include "screen/keys.h"

namespace kavit::screen {

struct pressed_key_t {
  int number = KEY_NONE;
  bool extended = false;
  int character = 0;  // without Control
};

class key_reader_t {
 public:
  // KEY_NONE for what gives nothing: Alt combinations, unknown keys, and an accent that waits for its letter.
  pressed_key_t read(XKeyEvent& event);

 private:
  KeySym waitingAccent_ = NoSymbol;
};

modifiers_t modifiersOf(unsigned state);

}  // namespace kavit::screen
