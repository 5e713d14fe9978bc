// A screen in memory, 1280 x 1024, with a clock of its own, on which a test plays the user. Its calls only
// queue messages, but for resize; the program under test takes them when it pumps.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "screen/windows.h"

namespace kavit::screen {

// While it lives, openScreen finds this screen open, also after a closeScreen. Its end closes the screen.
class memory_screen_t {
 public:
  memory_screen_t();
  memory_screen_t(const memory_screen_t&) = delete;
  memory_screen_t& operator=(const memory_screen_t&) = delete;
  ~memory_screen_t();

  // Positions are in the client area of the window, which need not be on top. Keys go to the window that has
  // the keyboard: the one that was shown, pressed in or given it last.
  void move(window_id_t window, pixel_t position);
  void press(button_t button = button_t::left);
  void release(button_t button = button_t::left);
  // Moves, presses and releases; the press never counts as the second of a double click.
  void click(window_id_t window, pixel_t position, button_t button = button_t::left);
  void doubleClick(window_id_t window, pixel_t position);

  // KEY_SHIFT and KEY_CONTROL hold until their keyUp. Letters, digits, space, Enter, Tab, Backspace and
  // Escape bring their character; navigation keys count as extended.
  void keyDown(int key);
  void keyUp(int key);
  void tap(int key);
  // Any Latin-1 text; '\n' is the Enter key.
  void type(std::string_view text);

  // What a user does at the frame, and what another program sends.
  void resize(window_id_t window, int width, int height);
  void askToClose(window_id_t window);
  void sendRegistered(window_id_t window, int number);

  // The clock stands still, but for this, for a wait with a time limit or a timer, which passes at once, and
  // for the time that the user of whenIdle takes to react.
  void advanceClock(int milliseconds);

  // Runs whenever the program is about to sleep with nothing waiting, before any time passes: here a test
  // plays the user of a nested loop. `forEver` says that no time limit and no timer would end this sleep;
  // when the function then brings no message, 1000 times in a row, the wait is a failure instead of a hang.
  std::function<void(bool forEver)> whenIdle;

  // The shown ones, the topmost last.
  std::vector<window_id_t> shownWindows() const;
  window_id_t windowTitled(std::string_view title) const;
  window_id_t keyboardWindow() const;
  cursor_shape_t cursorShape() const;
  // All shown windows at their places, with plain frames, on a desktop of the colour.
  surface_t picture(colour_t desktop = 49) const;

  struct user_t;

 private:
  std::unique_ptr<user_t> user_;
};

}  // namespace kavit::screen
