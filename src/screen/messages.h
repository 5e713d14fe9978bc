// What happens to windows, and the queue in which it waits for the program.
//
// Input and posted messages come first in, first out; a paint only when none of them waits; timers last.
// Size, show and destroy reach the handler at once, inside the call that causes them. A message leaves the
// queue before its handler runs, so pumps may nest.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "screen/keys.h"
#include "screen/pixels.h"

namespace kavit::screen {

using window_id_t = uint32_t;  // counts up from 1, never used again
constexpr window_id_t NO_WINDOW = 0;

enum class message_kind_t {
  move,  // also for a warp, and when the pointer enters a window or one appears under it
  button_down,
  button_up,     // goes to the window of the press, as do the moves in between
  double_click,  // in place of the second press
  key_down,      // Alt combinations and F10 give nothing
  key_up,
  character,  // Latin-1, directly behind its key_down; with Control a letter is 1 to 26
  paint,  // after the first show, a restore and an enlargement; else a window repairs itself from its surface
  size,   // the surface has the new size already
  show,   // value: 1 shown, 0 hidden or iconified
  close,  // asked for at the frame; the window stays until the program closes it
  destroy,
  timer,       // value: the timer's number
  registered,  // from another program, by the name given to registerMessage; value: its first number
  posted,      // the program's own
};

struct message_t {
  message_kind_t kind = message_kind_t::posted;
  window_id_t window = NO_WINDOW;
  pixel_t position;  // of the pointer in the client area, for moves and buttons
  button_t button = button_t::left;
  int value = 0;          // the key's number, the character, or as the kind says
  bool extended = false;  // a navigation key outside the keypad
  modifiers_t modifiers;  // as they were when it happened
};

using handler_t = std::function<void(const message_t&)>;

// The message that is next, if one waits. Both look for new input first and never block.
std::optional<message_t> peekMessage();
std::optional<message_t> takeMessage();
// Takes the first waiting input or posted message that is wanted, past all others.
std::optional<message_t> takeMessageIf(const std::function<bool(const message_t&)>& wanted);
// Calls the handler of the message's window, if that is still open.
void dispatchMessage(const message_t& message);
// Takes and dispatches until nothing waits.
void dispatchWaitingMessages();
void postMessage(const message_t& message);

enum class wait_result_t { message, descriptor, woken, timed_out };

// Shows what has changed, then sleeps until a message waits, a watched descriptor has become readable (its
// function has then run), wakeFromSignal is called, a signal's or window's handler has run, or time is up.
wait_result_t waitForMessage(std::optional<int> milliseconds = std::nullopt);
// Safe in a signal handler: the present or the next wait ends.
void wakeFromSignal();

// The function runs inside waitForMessage and pollDescriptors whenever the descriptor is readable or at its
// end.
void watchDescriptor(int descriptor, std::function<void()> whenReadable);
void unwatchDescriptor(int descriptor);
// Without waiting. True when a function ran.
bool pollDescriptors();

// Repeats until it is stopped or its window closes; starting a running timer begins its period anew.
void startTimer(window_id_t window, int number, int milliseconds);
void stopTimer(window_id_t window, int number);

// Milliseconds on the screen's clock, which never goes back.
int64_t screenTime();
// The time at which the key that is held went down; now when there is none.
int64_t keyHeldSince();

// Messages of this name, sent by other programs, come as `registered`.
void registerMessage(const char* name);

}  // namespace kavit::screen
