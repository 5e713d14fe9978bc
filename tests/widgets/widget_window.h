// A window on the screen in memory that is a dialogue with a world unit for each pixel, and ways to look at
// it.
#pragma once

#include <algorithm>
#include <gtest/gtest.h>
#include <optional>

#include "support/screenshot.h"
#include "support/test_driver.h"
#include "widgets/widgets.h"

namespace kavit {

constexpr wgt_gui_style_t ALL_STYLES[] = {wgt_gui_style_t::windows, wgt_gui_style_t::motif,
                                          wgt_gui_style_t::openlook, wgt_gui_style_t::original};

inline point_t middleOf(const box_t& box) {
  return {(box.ll.x + box.ur.x) / 2, (box.ll.y + box.ur.y) / 2};
}

class widget_window_t {
 public:
  static constexpr int WIDTH = 720, HEIGHT = 420;

  explicit widget_window_t(wgt_gui_style_t style = wgt_gui_style_t::windows, int width = WIDTH,
                           int height = HEIGHT) {
    dspInitPackage();
    wgtSetGuiStyle(style);
    view = driver.openWindow("sheet", width, height);
    dspSelVp(view);
    dtlAddViewDialog(view);
    dtlSetDialogWindow(view, {{0, 0}, {width - 1, height - 1}});
    wgtSetCheckBoxSize(view, 14);
    wgtSetRadioButtonSize(view, 14);
    dtlRedrawDialog(view);
  }
  widget_window_t(const widget_window_t&) = delete;
  widget_window_t& operator=(const widget_window_t&) = delete;
  ~widget_window_t() {
    wgtSetLabelCallback(nullptr);
    wgtSetIconBitmapCallback(nullptr);
    wgtSetTopBarCallback(nullptr);
    wgtSetMenuCallbacks({});
    wgtFreeBitmaps();
    dtlForgetDialogs();
    dspQuitPackage();
  }

  screen::surface_t picture() const {
    dspFlush();
    return driver.surfaceOf(view);
  }
  // What a redraw from the stored parts shows.
  screen::surface_t redrawn() const {
    dspSelVp(view);
    dtlRedrawDialog(view);
    return picture();
  }

  test_driver_t driver;
  view_id view = NO_VIEW;
};

// The world box round all pixels in which two pictures of the window differ; empty when there is none.
inline box_t difference(const screen::surface_t& a, const screen::surface_t& b) {
  box_t box;
  for (int row = 0; row < a.height(); ++row)
    for (int x = 0; x < a.width(); ++x) {
      if (a.at(x, row) == b.at(x, row)) continue;
      const int y = a.height() - 1 - row;
      box = {{std::min(box.ll.x, x), std::min(box.ll.y, y)}, {std::max(box.ur.x, x), std::max(box.ur.y, y)}};
    }
  return box;
}

inline bool liesIn(const box_t& inner, const box_t& outer) {
  return pointInBox(inner.ll, outer) && pointInBox(inner.ur, outer);
}

inline void PrintTo(const box_t& box, std::ostream* out) {
  *out << box.ll.x << "," << box.ll.y << " to " << box.ur.x << "," << box.ur.y;
}

}  // namespace kavit
