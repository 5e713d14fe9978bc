// The display package on a window in memory, and ways to read what it did: as pixels, as the orders that
// reached the device, as the orders of a segment, and as the lines that it printed.
#pragma once

#include <cstdio>
#include <functional>
#include <gtest/gtest.h>
#include <ostream>
#include <string>

#include "device/drawing/order_writer.h"
#include "display/diagnostics/open_file.h"
#include "display/diagnostics/order_dump.h"
#include "display/display.h"
#include "support/screenshot.h"
#include "support/test_driver.h"

namespace kavit {

inline std::ostream& operator<<(std::ostream& out, point_t p) {
  return out << '(' << p.x << ',' << p.y << ')';
}
inline std::ostream& operator<<(std::ostream& out, const box_t& box) {
  return out << box.ll << box.ur;
}
inline std::ostream& operator<<(std::ostream& out, const dsp_pick_hit_t& hit) {
  return out << hit.segment << ':' << hit.label;
}

using action_t = std::function<void()>;

inline std::string printedBy(const std::function<void(std::FILE*)>& print) {
  const display::open_file_t file(std::tmpfile());
  print(file.get());
  std::string text(size_t(std::ftell(file.get())), '\0');
  std::rewind(file.get());
  text.resize(std::fread(text.data(), 1, text.size(), file.get()));
  return text;
}

inline std::string withoutHeading(const std::string& dump) {
  return dump.substr(dump.rfind("-|\n") + 3);
}

inline std::string inWords(order_bytes_t orders, display::order_form_t form = display::order_form_t::wide) {
  return withoutHeading(
      printedBy([&](std::FILE* file) { display::dspOutascDump(orders, false, file, 0, form); }));
}

inline std::string logOf(const action_t& action) {
  testing::internal::CaptureStdout();
  action();
  return testing::internal::GetCapturedStdout();
}

// One world unit is one pixel until a test sets another window.
class display_test_t : public testing::Test {
 protected:
  static constexpr int SIZE = 400;

  display_test_t() {
    dspInitPackage();
    view = openView("window");
  }
  ~display_test_t() override { dspQuitPackage(); }

  // It is selected, and black.
  view_id openView(const std::string& name, int width = SIZE, int height = SIZE) {
    const view_id opened = driver.openWindow(name, width, height);
    dspSelVp(opened);
    dspSW({0, 0}, {width - 1, height - 1});
    dspColor(1);
    dspMode(DSP_BG);
    dsp90Clear();
    dspFlush();
    return opened;
  }

  const screen::surface_t& picture() const {
    dspFlush();
    return driver.surfaceOf(dspInqVp());
  }
  screen::surface_t pictureOf(const action_t& draw) const {
    dsp90Clear();
    draw();
    return picture();
  }
  // y counts upwards.
  int colourAt(int x, int y) const { return picture().at(x, picture().height() - 1 - y); }
  int pixelsOf(int colour) const {
    const screen::surface_t& shown = picture();
    return int(std::count(shown.row(0), shown.row(0) + shown.width() * shown.height(), colour));
  }

  static std::string sentBy(const action_t& action) {
    order_stream_t sent;
    dspFlushAndSync();
    vsetWriteHook([&](order_bytes_t orders) { appendOrders(sent, orders); });
    action();
    dspFlush();
    vsetWriteHook({});
    return inWords(sent, display::order_form_t::compressed);
  }

  static void define(seg_id segment, const action_t& draw) {
    dspSSeg(segment);
    draw();
    dspESeg();
  }
  static std::string contentOf(seg_id segment) {
    return withoutHeading(printedBy([&](std::FILE* file) { dspDSeg(segment, file); }));
  }
  // The orders as they are after the transformation, in 32 bits and unclipped.
  static std::string ordersOf(const action_t& draw) {
    constexpr seg_id scratch = 999999;
    define(scratch, draw);
    const std::string content = contentOf(scratch);
    dspKSeg(scratch);
    return content;
  }

  test_driver_t driver;
  view_id view = NO_VIEW;
};

}  // namespace kavit
