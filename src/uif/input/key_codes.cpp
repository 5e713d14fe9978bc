// Which key sends which code. It differs between window systems.
#include <string>

#include "runtime/text/characters.h"
#include "uif/core/look_and_feel.h"
#include "uif/input/keys.h"
#include "uif/input/pointer.h"

namespace kavit::uif {
namespace {

constexpr int KEYPAD_KEYS = 21;
constexpr int FUNCTION_KEYS = 20;  // with Shift they have the next twenty numbers
constexpr int F0 = 255;            // function keys count down from here
constexpr int F15 = F0 - 15;
constexpr int CONTROL_KEY_NUMBER = 0;

// The keypad's nine keys, then the same with Shift.
constexpr int USUAL_KEYPAD[] = {198, 212, 199, 211, 210, 207, 209, 205, 200,
                                208, 202, 203, 201, 196, 197, 213, 206, 195};

// Ten function keys, and a keypad whose codes run in a row.
bool hasPlainKeypad() {
  return windowSystemStyle() == 3 || windowSystemStyle() == FRAMELESS_STYLE;
}

// Ten function keys; the keypad sends the numbers of the other ten.
bool keypadSendsFunctionKeys() {
  return windowSystemStyle() == 1;
}

// Takes 0 to 40, where 21 to 40 are 1 to 20 with Shift. Key 3 gives 252 and 23 gives 242; from 11
// on they are keypad keys, so 12 gives 198 and 32 gives 208. Key 10 has no code.
int functionKeyCodeWithKeypad(int number) {
  const bool shifted = number > FUNCTION_KEYS;
  const int key = shifted ? number - FUNCTION_KEYS : number;
  if (key < 10) return F0 - key - (shifted ? 10 : 0);
  if (key == 10) return 0;
  if (key == 11) return shifted ? 194 : 204;
  return USUAL_KEYPAD[key - 12 + (shifted ? 9 : 0)];
}

// The function key that zooms in; the next one zooms out.
int zoomKeyNumber() {
  // With -2 neither this number nor the next one, -1, can equal a key number, so such a style has
  // no zoom keys.
  const int style = windowSystemStyle();
  return style == 6 || style == 13 ? 9 : style == 7 || style == 11 ? 17 : -2;
}

// Must agree with functionKeyCode. F3 with Shift is 255 - 3 - 21 = 231, the same as key 23 there;
// with ten function keys it is 255 - 3 - 10 = 242.
int namedFunctionKey(int number, bool shifted) {
  if (!hasPlainKeypad() && !keypadSendsFunctionKeys()) return F0 - number - (shifted ? FUNCTION_KEYS + 1 : 0);
  return number < 10 ? F0 - number - (shifted ? 10 : 0) : 0;
}

// Where the keypad sends function keys, key 1 is number 11, or 31 with Shift. Elsewhere Shift adds
// 9, and a tenth key has no code.
int namedKeypadKey(int number, bool shifted) {
  if (keypadSendsFunctionKeys())
    return functionKeyCodeWithKeypad(10 + number + (shifted ? FUNCTION_KEYS : 0));
  return number < 10 ? keypadCode(number + (shifted ? 9 : 0)) : 0;
}

// 0 for a key that is no modifier; functionKey relies on this.
int modifierOfKey(int number) {
  if (number == CONTROL_KEY_NUMBER) return UIF_CONTROL_KEY;
  return number == (windowSystemStyle() == FRAMELESS_STYLE ? 1 : 9) ? UIF_META_KEY : 0;
}

}  // namespace

std::optional<int> namedKey(char letter) {
  constexpr std::pair<char, int> KEYS[] = {
      {'v', UIF_KEY_PAN_LEFT}, {'x', UIF_KEY_PAN_RIGHT}, {'y', UIF_KEY_PAN_UP}, {'z', UIF_KEY_PAN_DOWN},
      {'I', UIF_KEY_ZOOM_IN},  {'O', UIF_KEY_ZOOM_OUT},  {'h', UIF_KEY_HELP}};
  for (const auto& [name, code] : KEYS)
    if (name == letter) return code;
  return std::nullopt;
}

int keypadCode(int number) {
  if (keypadSendsFunctionKeys()) return number == 10 ? UIF_KEY_ZOOM_IN : number == 12 ? UIF_KEY_ZOOM_OUT : 0;
  if (number < 1 || number > std::ssize(USUAL_KEYPAD)) return 0;
  // 1 to 9 give 213 down to 205, and 10 to 18 give 203 down to 195; 204 is left out.
  if (hasPlainKeypad()) return number < 10 ? 214 - number : 213 - number;
  return USUAL_KEYPAD[number - 1];
}

int functionKeyCode(int number) {
  if (number < 0 || number > 2 * FUNCTION_KEYS) return 0;
  if (keypadSendsFunctionKeys()) return functionKeyCodeWithKeypad(number);
  // Here 10 to 19 are the ten keys with Shift, so 13 gives 242.
  if (hasPlainKeypad() && number >= FUNCTION_KEYS) return 0;
  if (number == zoomKeyNumber()) return UIF_KEY_ZOOM_IN;
  if (number == zoomKeyNumber() + 1) return UIF_KEY_ZOOM_OUT;
  // From 21 on one more is taken off: 20 gives 235 and 21 gives 233. The 234 between them is F0
  // with Shift.
  return F0 - number - (number > FUNCTION_KEYS ? 1 : 0);
}

// Takes names such as "F3" or "l3s", in either case, where a final s means Shift. No value means
// that the name is unknown; 0 means that it is known but has no code in this window system.
std::optional<int> UIFkeyNameToCode(std::string_view name) {
  std::string lower(name);
  for (char& c : lower)
    if (isLetter(c)) c |= 'a' - 'A';
  if (lower == "help") return UIF_KEY_HELP;
  const bool shifted = lower.ends_with('s');
  if (shifted) lower.pop_back();
  for (int number = 0; number <= FUNCTION_KEYS; ++number) {
    // Numbers are compared as text, so "f03" is not found.
    const std::string digits = std::to_string(number);
    if (lower == 'f' + digits) return namedFunctionKey(number, shifted);
    if (lower == 'l' + digits && number >= 1 && number <= 10) return namedKeypadKey(number, shifted);
  }
  return std::nullopt;
}

void keypadKey(int number) {
  if (number >= 1 && number <= KEYPAD_KEYS) UIFkeyEvent(keypadCode(number));
}

void functionKey(int number, bool released) {
  const int style = windowSystemStyle();
  // Modifiers go first because their release counts too; for the other keys a release sends
  // nothing.
  if (style == FRAMELESS_STYLE && modifierOfKey(number)) return modifierKey(number, released);
  const int code = released ? 0 : functionKeyCode(number);
  if (code == F15 && (style == 4 || style == 12))
    UIFiconise("", "");
  else if (code)
    UIFkeyEvent(code);
}

void modifierKey(int number, bool released) {
  setModifier(modifierOfKey(number), !released);
}

}  // namespace kavit::uif
