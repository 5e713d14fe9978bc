/*
 * Turns an X key event into a key number and a Latin-1 character. The event's symbol is looked up
 * first in a table of named keys and then by ranges of symbols; a dead accent gives nothing itself
 * but waits in the reader and changes the next character pressed. Presses therefore have to reach
 * the same reader in the order in which they happen.
 */
#include "screen/x11/x11_keys.h"

#include <X11/Xutil.h>
#include <X11/keysym.h>
#include <cctype>
#include <string_view>
#include <utility>

namespace kavit::screen {

namespace {

struct named_key_t {
  // NoSymbol as the second symbol matches nothing, since read drops that symbol before the table
  // is searched.
  KeySym symbol, onKeypad;
  int number, character = 0;
};
constexpr named_key_t NAMED_KEYS[] = {
    {XK_BackSpace, NoSymbol, KEY_BACKSPACE, '\b'},
    {XK_Tab, XK_ISO_Left_Tab, KEY_TAB, '\t'},
    {XK_Return, XK_KP_Enter, KEY_ENTER, '\r'},
    {XK_Escape, NoSymbol, KEY_ESCAPE, '\033'},
    {XK_space, XK_KP_Space, KEY_SPACE, ' '},
    {XK_Shift_L, XK_Shift_R, KEY_SHIFT},
    {XK_Control_L, XK_Control_R, KEY_CONTROL},
    {XK_Pause, NoSymbol, KEY_PAUSE},
    {XK_Print, NoSymbol, KEY_PRINT},
    {XK_Clear, XK_KP_Begin, KEY_CLEAR},
    {XK_Prior, XK_KP_Prior, KEY_PAGE_UP},
    {XK_Next, XK_KP_Next, KEY_PAGE_DOWN},
    {XK_End, XK_KP_End, KEY_END},
    {XK_Home, XK_KP_Home, KEY_HOME},
    {XK_Left, XK_KP_Left, KEY_LEFT},
    {XK_Up, XK_KP_Up, KEY_UP},
    {XK_Right, XK_KP_Right, KEY_RIGHT},
    {XK_Down, XK_KP_Down, KEY_DOWN},
    {XK_Insert, XK_KP_Insert, KEY_INSERT},
    {XK_Delete, XK_KP_Delete, KEY_DELETE},
};

// Followed by a blank, an accent is a character of its own.
struct accent_t {
  KeySym symbol;
  // Both run in parallel: the letter at one index becomes the result at the same index, so they
  // need equal lengths. Acute with 'e' finds index 8 and gives 0xE9.
  std::string_view letters, results;
};
constexpr accent_t ACCENTS[] = {
    {XK_dead_grave, " AEIOUaeiou", "`\xC0\xC8\xCC\xD2\xD9\xE0\xE8\xEC\xF2\xF9"},
    {XK_dead_acute, " AEIOUYaeiouy", "'\xC1\xC9\xCD\xD3\xDA\xDD\xE1\xE9\xED\xF3\xFA\xFD"},
    {XK_dead_circumflex, " AEIOUaeiou", "^\xC2\xCA\xCE\xD4\xDB\xE2\xEA\xEE\xF4\xFB"},
    {XK_dead_tilde, " ANOano", "~\xC3\xD1\xD5\xE3\xF1\xF5"},
    {XK_dead_diaeresis, " AEIOUaeiouy", "\"\xC4\xCB\xCF\xD6\xDC\xE4\xEB\xEF\xF6\xFC\xFF"},
};

int withAccent(KeySym symbol, int character) {
  for (const accent_t& accent : ACCENTS)
    if (const size_t at = accent.letters.find(static_cast<char>(character));
        accent.symbol == symbol && at != std::string_view::npos)
      return static_cast<unsigned char>(accent.results[at]);
  // A letter that the accent does not go with stays as it was typed.
  return character;
}

pressed_key_t keyOfSymbol(KeySym symbol) {
  const int code = static_cast<int>(symbol);
  // The main key is extended from KEY_PAGE_UP on, its keypad twin is not, which keeps the two
  // apart under one number.
  for (const named_key_t& key : NAMED_KEYS)
    if (symbol == key.symbol || symbol == key.onKeypad)
      return {key.number, symbol == key.symbol && key.number >= KEY_PAGE_UP, key.character};
  if (symbol >= XK_F1 && symbol <= XK_F20) return {KEY_F1 + code - XK_F1};
  if (symbol >= XK_KP_0 && symbol <= XK_KP_9)
    return {KEY_PAD_0 + code - XK_KP_0, false, '0' + code - XK_KP_0};
  // These symbols follow ASCII from '*' to '/': XK_KP_Subtract is the third after XK_KP_Multiply
  // and gives '-'.
  if (symbol >= XK_KP_Multiply && symbol <= XK_KP_Divide)
    return {KEY_OTHER, false, '*' + code - XK_KP_Multiply};
  // The symbols of Latin-1 are its codes. A letter of another alphabet counts as its last one, since neither
  // can be typed into anything.
  constexpr KeySym FIRST_FUNCTION_SYMBOL = 0xFE00, UNICODE_SYMBOLS = 0x01000000;
  if (symbol > XK_ydiaeresis && (symbol < FIRST_FUNCTION_SYMBOL || symbol >= UNICODE_SYMBOLS))
    return {KEY_OTHER, false, XK_ydiaeresis};
  if (symbol > XK_ydiaeresis) return {};
  // Both cases of a letter share the number of the capital: 'a' gives number 'A' and character
  // 'a'.
  return {symbol <= XK_z && std::isalnum(code) ? std::toupper(code) : KEY_OTHER, false, code};
}

}  // namespace

pressed_key_t key_reader_t::read(XKeyEvent& event) {
  KeySym symbol = NoSymbol;
  XLookupString(&event, nullptr, 0, &symbol, nullptr);
  if (symbol == NoSymbol || event.state & Mod1Mask) return {};
  pressed_key_t key = keyOfSymbol(symbol);
  if (event.type != KeyPress) return key;
  if (symbol >= XK_dead_grave && symbol <= XK_dead_diaeresis) waitingAccent_ = symbol;
  // Keys without a character, such as Shift, leave the accent waiting, so Shift may be pressed
  // between accent and letter.
  if (key.character != 0) key.character = withAccent(std::exchange(waitingAccent_, NoSymbol), key.character);
  return key;
}

modifiers_t modifiersOf(unsigned state) {
  return {.shift = (state & ShiftMask) != 0,
          .control = (state & ControlMask) != 0,
          .numLock = (state & Mod2Mask) != 0};
}

}  // namespace kavit::screen
