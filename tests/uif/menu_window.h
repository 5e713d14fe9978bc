// The framework with one window that has a top bar, and a user who aims at the items of its widgets.
#pragma once

#include <gtest/gtest.h>
#include <string>
#include <utility>
#include <vector>

#include "support/scratch_directory.h"
#include "support/test_user.h"
#include "widgets/widgets.h"

namespace kavit {

class menu_window_t : public testing::Test {
 protected:
  static constexpr UIFwindowId_t WINDOW = 1;

  void SetUp() override {
    UIFcreateWindow(WINDOW, UIF_NONE, 0, "Menus", UIF_NONE, "");
    UIFinitWindow(WINDOW, true, false, false, false, UIF_POINTER_CURSOR, false, false, true, true);
    UIFsetWindowDimensions(WINDOW, {{100, 100}, {600, 450}});
    UIFrect_t view{{0, 1000}, {1000, 0}};
    ASSERT_EQ(UIFopenWindow(WINDOW, {}, view), UIF_OK);
    UIFsetWindowAction(WINDOW, UIF_UPDATE, [this] { return ++updates, 0; });
    user.settle();
  }

  // Oldest first.
  static std::vector<view_id> viewports(UIFrecordClass recordClass) {
    std::vector<view_id> all = uif::registeredViewports();
    std::erase_if(all, [&](view_id view) { return UIFfindVpRecord(view)->recordClass != recordClass; });
    return all;
  }
  static screen::surface_t picture(view_id view = viewportOf(WINDOW)) {
    dspFlush();
    return test_user_t::surfaceOf(view);
  }

  void moveTo(view_id view, int item) {
    const box_t box = dtlGetItemBox(view, item);
    user.move(view, {(box.ll.x + box.ur.x) / 2, (box.ll.y + box.ur.y) / 2});
  }
  void moveToEmptySpace() { user.move(viewportOf(WINDOW), {950, 50}); }
  void click(view_id view, int item, screen::button_t button = screen::button_t::left) {
    moveTo(view, item);
    user.press(button);
    user.release(button);
  }

  // What the actions have noted since the last look.
  std::string heard() { return std::exchange(notes, ""); }

  test_user_t user;
  scratch_directory_t folder;
  std::string notes;
  int updates = 0;
};

}  // namespace kavit
