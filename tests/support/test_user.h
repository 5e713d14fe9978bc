// The framework on a screen in memory, for as long as one test lasts, and somebody who uses it.
//
//   test_user_t user;
//   user.click(viewportOf(windowId), {100, 50});    // a world point; returns when the program is idle again
//
//   user.then([&] { user.type("yes\n"); });          // what to do once a nested loop waits
//   UIFdisplayDialogue(id, true, {});
#pragma once

#include <cstdlib>
#include <deque>
#include <functional>
#include <string>
#include <string_view>

#include "device/drawing/world_units.h"
#include "device/viewports/viewport.h"
#include "runtime/system/environment.h"
#include "screen/memory_screen.h"
#include "support/screenshot.h"
#include "uif/core/viewport_records.h"
#include "uif/input/event_loop.h"
#include "uif/uif.h"

namespace kavit {

inline view_id viewportOf(UIFwindowId_t window) {
  view_id viewport = 0;
  UIFgetVp(window, viewport);
  return viewport;
}

// The newest viewport of a class (with this id, if one is given): a menu pane, a top bar, a dialogue. 0 for
// none.
inline view_id viewportOf(UIFrecordClass recordClass, int id = UIF_NONE) {
  view_id found = 0;
  for (const view_id stream : uif::registeredViewports()) {
    const UIFvpRecord_t& record = *UIFfindVpRecord(stream);
    if (record.recordClass == recordClass && (id == UIF_NONE || record.value == id)) found = stream;
  }
  return found;
}

// Somebody at the screen of a program that starts the framework itself.
class screen_user_t {
 public:
  screen_user_t() {
    setenv("vmr_programs", programsDirectory().c_str(), 1);
    screen.whenIdle = [this](bool) { takeNextStep(); };
  }

  // Lets the program work until it would sleep. No time passes.
  static void settle() {
    while (uif::handleWaitingInput()) {
    }
    dspFlush();
  }
  void wait(int milliseconds) {
    for (; milliseconds > 0; --milliseconds) {
      screen.advanceClock(1);
      settle();
    }
  }
  // Steps run in their order, one whenever an event loop is about to sleep.
  void then(std::function<void()> step) { steps_.push_back(std::move(step)); }

  // Points are in the viewport's world. Each of these settles.
  void move(view_id view, point_t point) {
    screen.move(windowOf(view), pixelOf(view, point));
    settle();
  }
  void press(screen::button_t button = screen::button_t::left) {
    screen.advanceClock(PAUSE_BETWEEN_CLICKS);
    screen.press(button);
    settle();
  }
  void release(screen::button_t button = screen::button_t::left) {
    screen.release(button);
    settle();
  }
  void click(view_id view, point_t point, screen::button_t button = screen::button_t::left) {
    move(view, point);
    screen.click(windowOf(view), pixelOf(view, point), button);
    settle();
  }
  void doubleClick(view_id view, point_t point) {
    move(view, point);
    screen.doubleClick(windowOf(view), pixelOf(view, point));
    settle();
  }
  void drag(view_id view, point_t from, point_t to, screen::button_t button = screen::button_t::left) {
    move(view, from);
    press(button);
    move(view, to);
    release(button);
  }
  // Keys go to the viewport under the pointer.
  void type(std::string_view text) {
    screen.type(text);
    settle();
  }
  void tap(int key) {
    screen.tap(key);
    settle();
  }
  void resize(view_id view, int width, int height) {
    screen.resize(windowOf(view), width, height);
    settle();
  }

  static screen::window_id_t windowOf(view_id view) { return vfindViewport(view)->windowId; }
  static screen::pixel_t pixelOf(view_id view, point_t point) {
    dspFlush();
    point_t pixel;
    vWorldToDevice(view, point, pixel);
    return {pixel.x, pixel.y};
  }
  // Of the whole window, also for a pane.
  static screen::surface_t& surfaceOf(view_id view) { return *screen::surfaceOf(windowOf(view)); }
  static int colourAt(view_id view, point_t point) {
    const screen::pixel_t pixel = pixelOf(view, point);
    return surfaceOf(view).row(pixel.y)[pixel.x];
  }
  // Into the folder that KAVIT_PICTURES names.
  static void keepPicture(const std::string& name, view_id view) {
    dspFlush();
    kavit::keepPicture(name, surfaceOf(view));
  }

  screen::memory_screen_t screen;

 private:
  static constexpr int PAUSE_BETWEEN_CLICKS = 1000;

  void takeNextStep() {
    if (steps_.empty()) return;
    const std::function<void()> step = std::move(steps_.front());
    steps_.pop_front();
    step();
    screen::wakeFromSignal();  // the step may have ended the loop
  }

  std::deque<std::function<void()>> steps_;
};

// The same, with the framework started and ended.
class test_user_t : public screen_user_t {
 public:
  test_user_t() {
    char program[] = "test";
    char* argv[] = {program};
    int argc = 1;
    UIFinit("Test", "", "", argc, argv);
  }
  ~test_user_t() { UIFquit(); }
};

}  // namespace kavit
