// The display driver on a screen in memory, for as long as one test lasts. A test that starts the framework,
// which starts the driver itself, needs only screen::memory_screen_t.
#pragma once

#include <string>
#include <vector>

#include "device/device.h"
#include "device/viewports/viewport.h"
#include "screen/memory_screen.h"

namespace kavit {

class test_driver_t {
 public:
  test_driver_t() {
    std::vector<std::string> arguments{"test"};
    vddInit(arguments);
  }
  test_driver_t(const test_driver_t&) = delete;
  test_driver_t& operator=(const test_driver_t&) = delete;
  ~test_driver_t() { vddShutDown(); }

  // From a configuration string; NO_VIEW when it is refused.
  static view_id open(const std::string& configuration) {
    if (!vcfDefineViewport(configuration)) return NO_VIEW;
    return vopen(configuration.substr(0, configuration.find('=')));
  }
  // A window whose client area has this size. What its opening has put into the input is gone.
  static view_id openWindow(const std::string& name, int width, int height, int background = 0) {
    const view_id view =
        open(name + "=graphics:ll=(10,40):ur=(60,90):colours=256:backgnd=" + std::to_string(background));
    vresizeWindow(view, width, height);
    input();
    return view;
  }

  static screen::window_id_t windowOf(view_id view) { return vfindViewport(view)->windowId; }
  // Of the whole window, also for a pane.
  static screen::surface_t& surfaceOf(view_id view) { return *screen::surfaceOf(windowOf(view)); }

  // Runs the pump and takes all that the input holds.
  static std::string input() {
    std::string bytes;
    for (int byte = vddgetc(false); byte >= 0; byte = vddgetc(false)) bytes += static_cast<char>(byte);
    return bytes;
  }

  screen::memory_screen_t user;
};

}  // namespace kavit
