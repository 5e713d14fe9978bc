// What each key and button puts into the input, and key files that bind keys anew.
#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace kavit {

// An event code is a character, or a key's number plus one of these.
constexpr int EVENT_KEY = 0x400;
constexpr int EVENT_SHIFTED_KEY = 0x500;
constexpr int EVENT_CONTROL_KEY = 0x600;

enum button_event_t : int {
  EVENT_LEFT_PRESS = 0x401,
  EVENT_RIGHT_PRESS = 0x402,
  EVENT_MIDDLE_PRESS = 0x404,
  EVENT_LEFT_RELEASE = 0x405,
  EVENT_MIDDLE_RELEASE = 0x406,
  EVENT_RIGHT_RELEASE = 0x407,
};

// What the cursor keys give.
constexpr char CURSOR_UP = 16, CURSOR_LEFT = 2, CURSOR_RIGHT = 6, CURSOR_DOWN = 14;
// The characters that give no input: Tab interrupts the running operation, Control+C and Control+Q ask to
// quit.
constexpr char CHARACTER_INTERRUPT = '\t', CHARACTER_QUIT_C = 3, CHARACTER_QUIT_Q = 17;

// The default bindings.
void vddInitKeyTable();
// What an event types; empty for one that gives nothing. The keys that stop and quit act right here.
std::string vddTranslateKey(int code);

// Type 'F': the key does what the key with that function name does. Type 'S': it types the value and a line
// feed. The value "NONE" silences it.
void addUserBinding(std::string_view keyName, char type, std::string_view value);
// Lines of key name, type and value. 0, or -1 when the file cannot be opened.
int vddReadKeyFile(const std::string& path);

// What the keys for interrupt and quit call instead of the handling that the signals of those names get.
void vddSetStopKeyHandlers(std::function<void()> interrupt, std::function<void()> quit);
// While the test answers true a form is being filled in: Tab interrupts nothing, the keypad's digits only
// type, Home, End and Delete edit, and a letter beyond ASCII, which gives no input, is told.
void vddSetFormTest(std::function<bool()> test, std::function<void()> letterRefused);

// For those who read text files.
bool vddIsBlankOrComment(std::string_view line);
// Whether `text` is `lower` with any of its letters in upper case.
bool vddStrEqualIgnoreCase(std::string_view lower, std::string_view text);

namespace device {
void resetKeyTable();
}

}  // namespace kavit
