/*
 * Translates window messages into input for the framework. Each pointer or keyboard message first
 * becomes an input_event_t, which is a code, a fixed item or neither, and handleEvent then carries
 * it through: it reads the pointer, chooses the input viewport, tries the code as a button and
 * then as a key, and records a plain move if neither has told the reader the position. The other
 * messages refresh the geometry, or push an item that leaves the decision to the reader. The
 * position has to be stored before handleEvent runs, as everything there works from it.
 */
#include "device/input/window_procedure.h"

#include <map>
#include <optional>
#include <string>

#include "device/input/echo.h"
#include "device/input/graphics_input.h"
#include "device/input/key_table.h"
#include "device/input/mouse_macros.h"
#include "device/input/pointer.h"
#include "device/input/pointer_moves.h"
#include "device/input/typeahead.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/pane_layout.h"
#include "device/viewports/view_control.h"
#include "device/viewports/viewport.h"
#include "device/viewports/window_showing.h"
#include "screen/windows.h"

namespace kavit {

namespace {

using namespace device;
using namespace screen;

constexpr int NO_EVENT = 0;

// When on, events without a position also let the stored position choose the pane.
bool keysFollowKeyboard = false;

// What a message of the pointer or the keyboard comes to.
struct input_event_t {
  int code = NO_EVENT;
  bool hasPosition = true;
  const char* ownItem = "";  // goes into the input as it is
};

// The flag changes only when the left button goes down, so press and release always match: with
// Control let go before the button, the release still counts as the middle one.
input_event_t buttonEvent(const message_t& message, viewport_t& window) {
  const bool down = message.kind == message_kind_t::button_down;
  // Control turns the left button into the middle one, until it goes up again.
  if (down && message.button == button_t::left) window.leftButtonIsMiddle = message.modifiers.control;
  if (message.button == button_t::right) return {down ? EVENT_RIGHT_PRESS : EVENT_RIGHT_RELEASE};
  if (message.button == button_t::middle || window.leftButtonIsMiddle)
    return {down ? EVENT_MIDDLE_PRESS : EVENT_MIDDLE_RELEASE};
  return {down ? EVENT_LEFT_PRESS : EVENT_LEFT_RELEASE};
}

input_event_t doubleClickEvent(button_t button, viewport_t& window) {
  vddEndEcho();
  // The release that follows a double click then counts as the left button's, even if the first
  // click was made with Control.
  if (button == button_t::left) window.leftButtonIsMiddle = false;
  return {.ownItem = button == button_t::left     ? "\033fL\n"
                     : button == button_t::middle ? "\033fM\n"
                                                  : "\033fR\n"};
}

// With Num Lock on, a shifted digit of the keypad comes as the key that is printed under it.
std::optional<int> keypadDigitOf(const message_t& message) {
  static const std::map<int, int> DIGITS = {{KEY_END, 1},  {KEY_DOWN, 2},  {KEY_PAGE_DOWN, 3},
                                            {KEY_LEFT, 4}, {KEY_CLEAR, 5}, {KEY_RIGHT, 6},
                                            {KEY_HOME, 7}, {KEY_UP, 8},    {KEY_PAGE_UP, 9}};
  // The extended flag marks keys outside the keypad's digit block, and these keep their own
  // meaning. With Num Lock on, a KEY_HOME without the flag gives 7.
  if (!message.modifiers.numLock || message.extended || !DIGITS.contains(message.value)) return std::nullopt;
  return DIGITS.at(message.value);
}

// Keys that bring a character later give no code here, or they would be entered twice. Escape acts
// as the right button. Shift and Control with F2 write a dump and still send the code of the key.
input_event_t keyDownEvent(const message_t& message) {
  const int key = message.value;
  const modifiers_t modifiers = message.modifiers;
  if (key == KEY_CONTROL) return {NO_EVENT, false, "\033g0\n"};
  // Digits and letters bring a character, except for a digit with Control.
  if (key >= '0' && key <= '9') return {modifiers.control ? key : NO_EVENT, false};
  if (key >= 'A' && key <= 'Z') return {NO_EVENT, false};
  if (key == KEY_ESCAPE) return {EVENT_RIGHT_PRESS};
  if (const std::optional<int> digit = keypadDigitOf(message))
    return {EVENT_SHIFTED_KEY + KEY_PAD_0 + *digit};
  if (key == KEY_F2 && modifiers.shift && modifiers.control && vddInputViewport())
    vscreenDump(vddInputViewport()->stream, "window.dmp");
  return {(modifiers.shift ? EVENT_SHIFTED_KEY : EVENT_KEY) + key};
}

input_event_t keyUpEvent(int key) {
  if (key == KEY_ESCAPE) return {EVENT_RIGHT_RELEASE};
  return {NO_EVENT, false, key == KEY_CONTROL ? "\033g0u\n" : ""};
}

// Control and Shift with Z redoes, as elsewhere.
input_event_t characterEvent(const message_t& message) {
  // Control with a letter arrives as its place in the alphabet: 1 gives 'a' and 26 gives 'z'.
  // Control must be checked as well, because a plain Enter is 13 and would turn into 'm'. The stop
  // characters keep their codes.
  const int character = message.value, letter = 'a' + character - 1;
  if (message.modifiers.control && message.modifiers.shift && letter == 'z') return {'y', false};
  const bool stops =
      character == CHARACTER_INTERRUPT || character == CHARACTER_QUIT_C || character == CHARACTER_QUIT_Q;
  return {message.modifiers.control && !stops && letter >= 'a' && letter <= 'z' ? letter : character, false};
}

void recordPointer() {
  const pointer_reading_t reading = readPointer();
  ginRecordMotion(reading.raw, reading.snapped);
}

void stepPointerForKey(char key) {
  using enum grid_direction_t;
  static const std::map<char, grid_direction_t> DIRECTIONS = {
      {CURSOR_LEFT, left}, {CURSOR_RIGHT, right}, {CURSOR_UP, up}, {CURSOR_DOWN, down}};
  const viewport_t* const listener = vddInputViewport();
  // The listener is not null here: sendKey comes this way only for a graphics window, and for such
  // a window trackInput has just set the input viewport.
  if (DIRECTIONS.contains(key) && listener->state.gin.cursorKeysMove && listener->state.gin.cursorKeysMove())
    stepPointer(*listener, DIRECTIONS.at(key));
}

// These two answer whether the reader has been told where the pointer is.
bool sendButton(int code) {
  // A code that is not a button yields no_button, and handleEvent then tries it as a key.
  const button_result_t result = runMouseMacro(code, readPointer().raw);
  if (result == button_result_t::ends_echo) vddEndEcho();
  return result != button_result_t::no_button;
}

bool sendKey(int code, const viewport_t& window) {
  const std::string text = vddTranslateKey(code);
  if (text.empty()) return false;
  if (window.isGraphics()) stepPointerForKey(text.front());
  if (vechoActive()) {
    // During an echo only these two kinds of item end it and go through; other keys are swallowed.
    if (!text.starts_with("\033f") && !text.starts_with("\033k")) return false;
    vddEndEcho();
  }
  // The position is recorded before the item is pushed, so it is there when the reader meets the
  // escape. Plain text carries no position, and the false returned for it lets a pending move
  // still be recorded.
  if (text.front() == ESCAPE) recordPointer();
  vddPushInput(text);
  return text.front() == ESCAPE;
}

void handleEvent(viewport_t& window, const input_event_t& event) {
  // The read-out stands still until the pointer's viewport is known.
  const bool readoutShown = event.hasPosition && ginShowReadout(false);
  // This asks before trackInput may change the viewport, so the move is judged in the coordinates
  // of the old one.
  bool moved = event.hasPosition && readPointer().moved;
  vddPushInput(event.ownItem);
  trackInput(window, event.hasPosition || keysFollowKeyboard);

  if (event.code != NO_EVENT &&
      ((window.isGraphics() && sendButton(event.code)) || sendKey(event.code, window)))
    moved = false;
  if (moved) {
    recordPointer();
    panAtEdge(window);
  }
  if (readoutShown) ginShowReadout(true);
}

void handlePointer(viewport_t& window, const message_t& message, const input_event_t& event) {
  setPointerPosition(message.position);
  handleEvent(window, event);
}

// A key brings no position. It would go nowhere if the pointer has not moved since a dialogue closed.
void handleKey(viewport_t& window, const input_event_t& event) {
  // The lost state means that the stored pixel may belong to another window, so the real position
  // is fetched and the pane chosen before the key is handled.
  if (isPointerLost()) {
    setPointerPosition(pointerIn(window.windowId));
    trackInput(window, true);
  }
  handleEvent(window, event);
}

void handleNewSize(viewport_t& window, const message_t& message) {
  // A size does not wait in the queue by itself, and the user may drag the frame while nobody reads.
  if (hasRoomForMessage())
    refreshGeometry(window, true);
  else
    postMessage(message);
}

}  // namespace

void vddSetKeysFollowKeyboard(bool on) {
  keysFollowKeyboard = on;
}

void winWindowProc(const message_t& message) {
  viewport_t* const found = vfindViewportByWindow(message.window);
  if (!found) return;
  viewport_t& window = *found;

  using enum message_kind_t;
  // The cases that return have chosen the input viewport in handleEvent or leave it alone. Those
  // that break go on to trackInput without a position, which makes the window the input viewport
  // unless a pane is still entered.
  switch (message.kind) {
    case move:
      if (window.isGraphics()) handlePointer(window, message, {});
      return;
    case button_down:
    case button_up:
      return handlePointer(window, message, buttonEvent(message, window));
    case double_click:
      return handlePointer(window, message, doubleClickEvent(message.button, window));
    case key_down:
      return handleKey(window, keyDownEvent(message));
    case key_up:
      return handleEvent(window, keyUpEvent(message.value));
    case character:
      return handleEvent(window, characterEvent(message));
    case paint:
      window.redrawPending = true;
      refreshGeometry(window, true);
      break;
    case size:
      handleNewSize(window, message);
      break;
    case show:
      if (message.value != 0) windowRestored(window);
      return;
    case close:
      // Nothing is closed here. For stream 3 the reader gets an escape, "c 3" and a line feed, and
      // acts on it in its turn.
      vddPushItem('c', {window.stream});
      break;
    case registered:
      // The item carries no stream, so it is sent only if the current viewport belongs to this
      // window.
      if (vddCurrentViewport() && vddCurrentViewport()->top == &window) vddPushItem('M', {message.value});
      break;
    default:
      return;
  }
  trackInput(window, false);
}

}  // namespace kavit
