// From the device's key numbers to key codes, and from those to input events, by way of the key definitions.
#pragma once

#include <optional>
#include <string_view>

namespace kavit::uif {

// Sends a key to the focus: its definition when it has one, and with Control to the menus.
void UIFkeyEvent(int code);

// The key that a letter stands for behind "\033f".
std::optional<int> namedKey(char letter);
// Key codes on this window system; 0 for a key that has none.
int keypadCode(int number);
int functionKeyCode(int number);
// None for a name that no key has; 0 for a key that this window system lacks.
std::optional<int> UIFkeyNameToCode(std::string_view name);

void keypadKey(int number);
void functionKey(int number, bool released);
void modifierKey(int number, bool released);

void UIFclearKeyDefs();

}  // namespace kavit::uif
