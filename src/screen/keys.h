// The numbers of keys and buttons in messages. Digits and letters have the numbers of '0' to '9' and 'A' to
// 'Z'.
#pragma once

namespace kavit::screen {

enum key_number_t : int {
  KEY_NONE = 0,
  KEY_BACKSPACE = 0x08,
  KEY_TAB = 0x09,
  KEY_CLEAR = 0x0C,  // the keypad's 5 while that moves the cursor
  KEY_ENTER = 0x0D,
  KEY_SHIFT = 0x10,
  KEY_CONTROL = 0x11,
  KEY_PAUSE = 0x13,
  KEY_ESCAPE = 0x1B,
  KEY_SPACE = 0x20,
  KEY_PAGE_UP = 0x21,
  KEY_PAGE_DOWN = 0x22,
  KEY_END = 0x23,
  KEY_HOME = 0x24,
  KEY_LEFT = 0x25,
  KEY_UP = 0x26,
  KEY_RIGHT = 0x27,
  KEY_DOWN = 0x28,
  KEY_PRINT = 0x2C,
  KEY_INSERT = 0x2D,
  KEY_DELETE = 0x2E,
  KEY_PAD_0 = 0x60,  // up to KEY_PAD_0 + 9
  KEY_F1 = 0x70,     // up to KEY_F1 + 19
  KEY_F2 = 0x71,
  KEY_F10 = 0x79,
  KEY_OTHER = 0xDF,  // any other key that types a character
};

enum class button_t { left, middle, right };

struct modifiers_t {
  bool shift = false, control = false, numLock = false;
  friend bool operator==(const modifiers_t&, const modifiers_t&) = default;
};

}  // namespace kavit::screen
