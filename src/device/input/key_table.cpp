/*
 * Turns event codes into the text that the reader gets, through a table with one row for each
 * code. vddInitKeyTable must fill the table first; until then only printable characters and the
 * special cases of vddTranslateKey have an effect. Bindings by call or key file put a user text
 * beside a row's default text, and the translation prefers it. Callbacks decide whether a form has
 * the keys and what interrupt, quit and refused letters do.
 */
#include "device/input/key_table.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <map>
#include <optional>

#include "device/input/typeahead.h"
#include "runtime/failures/signals.h"
#include "runtime/program/log.h"
#include "runtime/text/characters.h"
#include "screen/keys.h"

namespace kavit {

namespace {

using namespace screen;

// An unset userText leaves the default in force, while an empty one silences the key.
struct key_row_t {
  std::string name;      // by which a key file binds it
  std::string function;  // by which a key file binds others to its default text
  std::string defaultText;
  bool bindable = true;
  std::optional<std::string> userText = {};
};

// The callbacks start out callable, because vddTranslateKey calls them without a test.
struct key_table_t {
  std::map<int, key_row_t> rows;  // by event code
  std::function<void()> interrupt = askToStop, quit = askToQuit;
  std::function<bool()> keysGoToForm = [] { return false; };
  std::function<void()> letterRefused = [] {};
} keys;

constexpr int KEYPAD_DIGITS = 9;
constexpr int FIRST_LATIN_SIGN = 0xA0;
constexpr const char* FUNCTION_KEYS[] = {"TOP",   "FRAME", "WINDOW", "REPAINT", "QUERY",     "LEVEL", "GRID",
                                         "PUSH",  "F9",    "F10",    "HOME",    "SHOW_HIDE", "EXIT",  "F14",
                                         "MACRO", "F16",   "F17",    "POP",     "F19",       "F20"};

// Over the board Delete pans, and the other two do nothing. In a form they are the keypad keys that edit.
const std::map<int, std::string> EDITING_KEYS = {{EVENT_KEY + KEY_HOME, "\033f6\n"},
                                                 {EVENT_KEY + KEY_END, "\033f8\n"},
                                                 {EVENT_KEY + KEY_DELETE, "\033f4\n"}};

std::string numberedItem(char letter, int number) {
  return std::string{ESCAPE, letter} + std::to_string(number) + '\n';
}

void defineNamedKeys() {
  // The assignment drops all earlier rows, user bindings included, so this has to run before the
  // other define functions.
  keys.rows = {
      {EVENT_KEY + KEY_PRINT, {"PRINT", "HELP", "\033fh\n"}},
      {EVENT_KEY + KEY_PAUSE, {"PAUSE", "ICON", "\033fi\n"}},
      {EVENT_KEY + KEY_INSERT, {"INSERT", "PANL", "\033fv\n"}},
      {EVENT_KEY + KEY_DELETE, {"DELETE", "PANR", "\033fx\n"}},
      {EVENT_KEY + KEY_PAGE_UP, {"PRIOR", "PANU", "\033fy\n"}},
      {EVENT_KEY + KEY_PAGE_DOWN, {"NEXT", "PAND", "\033fz\n"}},
      {EVENT_SHIFTED_KEY + KEY_INSERT, {"INSERTS", "ZOOMHI", "\033fD\n"}},
      {EVENT_SHIFTED_KEY + KEY_PAGE_UP, {"PRIORS", "ZOOMHO", "\033fU\n"}},
      {EVENT_SHIFTED_KEY + KEY_PAGE_DOWN, {"NEXTS", "ZOOMO", "\033fO\n"}},
      {EVENT_SHIFTED_KEY + KEY_DELETE, {"DELETES", "ZOOMI", "\033fI\n"}},
      {EVENT_KEY + KEY_UP, {"UP", "CCU", {CURSOR_UP}}},
      {EVENT_KEY + KEY_LEFT, {"LEFT", "CCL", {CURSOR_LEFT}}},
      {EVENT_KEY + KEY_RIGHT, {"RIGHT", "CCR", {CURSOR_RIGHT}}},
      {EVENT_KEY + KEY_DOWN, {"DOWN", "CCD", {CURSOR_DOWN}}},
      {EVENT_KEY + KEY_TAB, {"", "", "\t", false}},
      {EVENT_LEFT_PRESS, {"ML", "", "\033fld\n", false}},
      {EVENT_MIDDLE_PRESS, {"MM", "", "\033fmd\n", false}},
      {EVENT_RIGHT_PRESS, {"MD", "", "\033frd\n", false}},
  };
  // Enter and Backspace type the same with Shift or Control, and no key file can change them.
  for (const int modifier : {EVENT_KEY, EVENT_SHIFTED_KEY, EVENT_CONTROL_KEY}) {
    keys.rows[modifier + KEY_ENTER] = {"", "", "\n", false};
    keys.rows[modifier + KEY_BACKSPACE] = {"", "", "\177", false};
  }
}

// Shifted keys count on from the plain ones: with 20 names, F3 types item k3 and Shift+F3 item
// k23.
void defineFunctionKeys() {
  const int count = std::ssize(FUNCTION_KEYS);
  for (int number = 1; number <= count; ++number) {
    const int key = KEY_F1 + number - 1;
    const std::string name = 'F' + std::to_string(number);
    keys.rows[EVENT_KEY + key] = {name, FUNCTION_KEYS[number - 1], numberedItem('k', number)};
    keys.rows[EVENT_SHIFTED_KEY + key] = {name + 'S', name + 'S', numberedItem('k', count + number)};
    // A control key gets a name to bind but no text. F11C, F15C and F16C have no row, so a binding
    // for them is refused as not found.
    if (name != "F11" && name != "F15" && name != "F16")
      keys.rows[EVENT_CONTROL_KEY + key] = {name + 'C', "", ""};
  }
}

void defineKeypad() {
  for (int digit = 1; digit <= KEYPAD_DIGITS; ++digit) {
    // Shifted digits count on from 9: KP5 types item f5 as function MN5, and KP5S types f14 as
    // MN14.
    const int key = KEY_PAD_0 + digit, shifted = KEYPAD_DIGITS + digit;
    const std::string text = std::to_string(digit);
    keys.rows[EVENT_KEY + key] = {"KP" + text, "MN" + text, numberedItem('f', digit)};
    keys.rows[EVENT_SHIFTED_KEY + key] = {"KP" + text + 'S', "MN" + std::to_string(shifted),
                                          numberedItem('f', shifted)};
    keys.rows[EVENT_CONTROL_KEY + key] = {'M' + text + 'C', "", ""};
  }
}

void defineControlCharacters() {
  for (char letter = 'A'; letter <= 'Z'; ++letter) {
    const int code = letter - 'A' + 1;
    // The codes that interrupt and quit get no row, so they can neither type anything nor be
    // bound.
    if (code != CHARACTER_INTERRUPT && code != CHARACTER_QUIT_C && code != CHARACTER_QUIT_Q)
      keys.rows[code] = {{'^', letter}, "", ""};
  }
}

// The field is a parameter so that key names and function names share one search. If several rows
// match, the lowest event code wins, as the map is sorted by it.
key_row_t* firstRowWith(std::string key_row_t::*field, std::string_view text) {
  for (auto& [code, row] : keys.rows)
    if (row.*field == text) return &row;
  return nullptr;
}

void refuseBinding(const char* before, std::string_view subject, const char* after) {
  logFprintf(stderr, "addUserBinding : %s '%s'%s\n\r", before, std::string(subject).c_str(), after);
}

}  // namespace

void vddInitKeyTable() {
  defineNamedKeys();
  defineFunctionKeys();
  defineKeypad();
  defineControlCharacters();
}

// The order of the tests is the order of precedence: what a form claims comes before the table and
// so overrides user bindings, too.
std::string vddTranslateKey(int code) {
  // After a handler returns, the code runs on to the table, finds no row and gives an empty text.
  if (code == CHARACTER_INTERRUPT && !keys.keysGoToForm()) keys.interrupt();
  if (code == CHARACTER_QUIT_C || code == CHARACTER_QUIT_Q) keys.quit();
  const int digit = code - (EVENT_KEY + KEY_PAD_0);
  // Only the plain digits fall in this range; with Shift or Control the difference is far above 9
  // and the row applies.
  if (digit >= 1 && digit <= KEYPAD_DIGITS && keys.keysGoToForm()) return "";
  const auto edits = EDITING_KEYS.find(code);
  if (edits != EDITING_KEYS.end() && keys.keysGoToForm()) return edits->second;
  // Printable ASCII stands for itself and never reaches the table.
  if (code >= ' ' && code <= '~') return {static_cast<char>(code)};
  if (code >= FIRST_LATIN_SIGN && code <= 0xFF && keys.keysGoToForm()) keys.letterRefused();
  const auto found = keys.rows.find(code);
  // The empty text of a silenced key is still a value, so the default does not come back.
  return found == keys.rows.end() ? "" : found->second.userText.value_or(found->second.defaultText);
}

void addUserBinding(std::string_view keyName, char type, std::string_view value) {
  key_row_t* const row = firstRowWith(&key_row_t::name, keyName);
  if (!row) return refuseBinding("key name", keyName, " not found");
  if (!row->bindable) return refuseBinding("key", keyName, " not enabled for user binding");

  // Tested before the type, so it silences the key whatever type letter stands with it.
  if (value == "NONE") {
    row->userText.emplace();
  } else if (type == 'S') {
    row->userText = std::string(value) + '\n';
  } else if (type != 'F') {
    refuseBinding("illegal binding type", {&type, 1}, "");
  } else if (const key_row_t* source = firstRowWith(&key_row_t::function, value)) {
    // The source's default is copied, not its user text, so keys can be swapped in any order: F1
    // bound to FRAME and F2 to TOP type k2 and k1.
    row->userText = source->defaultText;
  } else {
    refuseBinding("function name", value, " not found");
  }
}

int vddReadKeyFile(const std::string& path) {
  std::ifstream file(path);
  if (!file) return -1;
  std::string keyName, value;
  // Items are split at white space, so a value is a single word and line ends mean nothing. A
  // refused binding is logged and the reading goes on; the first incomplete triple ends it, still
  // with 0.
  for (char type; file >> keyName >> type >> value;) addUserBinding(keyName, type, value);
  return 0;
}

// Both functions are stored as given and later called without a test, so neither may be empty.
void vddSetFormTest(std::function<bool()> test, std::function<void()> letterRefused) {
  keys.keysGoToForm = std::move(test);
  keys.letterRefused = std::move(letterRefused);
}

void vddSetStopKeyHandlers(std::function<void()> interrupt, std::function<void()> quit) {
  // An empty function brings the default handling back.
  keys.interrupt = interrupt ? std::move(interrupt) : askToStop;
  keys.quit = quit ? std::move(quit) : askToQuit;
}

bool vddIsBlankOrComment(std::string_view line) {
  const auto first = std::ranges::find_if_not(line, isSpace);
  // The end is tested first, so an empty line counts as blank and nothing is read from it.
  return first == line.end() || *first == '#';
}

bool vddStrEqualIgnoreCase(std::string_view lower, std::string_view text) {
  // The comparison works one way only: 'q' in `lower` matches 'Q' in `text`, but 'Q' in `lower`
  // does not match 'q'. Texts of different length are unequal.
  return std::ranges::equal(lower, text, [](char a, char b) { return a == b || a == b + ('a' - 'A'); });
}

void device::resetKeyTable() {
  keys = {};
}

}  // namespace kavit
