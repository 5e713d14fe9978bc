// One window of 400 x 300 pixels on the screen in memory, with notices switched on.
#pragma once

#include <algorithm>
#include <functional>
#include <gtest/gtest.h>
#include <ostream>
#include <string>

#include "support/order_sheet.h"
#include "support/test_driver.h"

namespace kavit {

namespace screen {
// It stands in the namespace of the box because GoogleTest finds it by argument-dependent lookup.
// A box is printed as 633x487+3+21.
inline void PrintTo(const pixel_box_t& box, std::ostream* stream) {
  *stream << box.width << 'x' << box.height << '+' << box.x << '+' << box.y;
}
}  // namespace screen

// GoogleTest allows one capture of standard output at a time, so calls must not be nested. The
// message of an expectation that fails inside the action ends up in the returned text.
inline std::string logOf(const std::function<void()>& action) {
  testing::internal::CaptureStdout();
  action();
  return testing::internal::GetCapturedStdout();
}

// The driver must stay the first member: the others are initialised from it in the order of their
// declaration.
struct window_fixture_t : testing::Test {
  test_driver_t driver;
  screen::memory_screen_t& user = driver.user;
  const view_id view = driver.openWindow("main", 400, 300);
  const screen::window_id_t window = driver.windowOf(view);

  window_fixture_t() {
    vddSetDamageNotify(true);
    showPixels(view);
    user.move(window, {200, 150});
    // Throws away the notices caused by the opening and by the pointer's move, so a test begins
    // with an empty queue.
    input();
  }

  view_id openPane(const std::string& name, const std::string& keys, const std::string& parent = "main") {
    return driver.open(name + "=pane:colours=256:parent=" + parent + ':' + keys);
  }
  static void write(view_id to, const order_list_t& orders) {
    vwrite(to, orders.bytes, false, true, true, WRITE_LEVEL_FLUSH);
  }
  // Window coordinates become the viewport's pixels, y upwards.
  static void showPixels(view_id in) {
    // The far corner is the size less one, so that one unit is exactly one pixel.
    const screen::pixel_box_t area = stateOf(in).areaA;
    write(in, order_list_t().box(WINDOWOP, {{0, 0}, {area.width - 1, area.height - 1}}));
  }
  static draw_state_t& stateOf(view_id of) { return vfindViewport(of)->state; }
  screen::surface_t& picture() const { return driver.surfaceOf(view); }
  int count(int colour) const {
    return int(
        std::count(picture().row(0), picture().row(0) + picture().width() * picture().height(), colour));
  }

  // The input as the framework would take it, made readable: "<t 5,7><fld>a", viewports by their names.
  static std::string input() {
    std::string text;
    // The argument false keeps the call from waiting; a negative result means that the queue is
    // empty.
    for (int byte; (byte = vddgetc(false)) >= 0;)
      text += byte == ESCAPE ? takeItem() : std::string(1, char(byte));
    return text;
  }

 private:
  static std::string takeItem() {
    std::string item, name;
    // An item runs from the escape to the newline, which is taken but not kept.
    for (int byte; (byte = vddGetInputChar()) != '\n' && byte >= 0;) item += char(byte);
    point_t at, corner;
    // The damage and the pointer position are queued apart from the bytes. They must be popped
    // with their item, or the next one would get old values.
    if (item == "w") vddPopDamageRect(at, corner);
    if (item == "t") ginPopPointerPos(at);
    if (item == "t") item += ' ' + std::to_string(at.x) + ',' + std::to_string(at.y);
    if (item.find(' ') == 1 && vgetName(std::stoi(item.substr(2)), name) == VIEW_OK)
      item = item.substr(0, 2) + name;
    return '<' + item + '>';
  }
};

}  // namespace kavit
