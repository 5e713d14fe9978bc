// A window with one pane, as the editor has it, whose actions write down what they are told.
#pragma once

#include <gtest/gtest.h>
#include <string>
#include <utility>
#include <vector>

#include "support/test_user.h"

namespace kavit {

// SetUp opens the window, a test then calls openPane or place for what lies in it, and listen
// attaches actions that turn each event into a line. The test makes the user act and compares what
// heard() hands over, which also empties the list for the next step.
class board_window_t : public testing::Test {
 protected:
  static constexpr UIFwindowId_t WINDOW = 1, PANE = 2;
  static constexpr UIFrect_t WORLD = {{-100000, 100000}, {100000, -100000}};
  using lines_t = std::vector<std::string>;

  void SetUp() override {
    UIFcreateWindow(WINDOW, UIF_NONE, 0, "Board", UIF_NONE, "");
    UIFinitWindow(WINDOW, true, false, false, false, UIF_POINTER_CURSOR, true, false, true, true);
    UIFsetWindowDimensions(WINDOW, {{0, 0}, {639, 479}});
    UIFrect_t view = {{0, 1000}, {1000, 0}};
    // In a helper a failed ASSERT leaves only the helper, though the test is marked as failed.
    ASSERT_EQ(UIFopenWindow(WINDOW, WORLD, view), UIF_OK);
    UIFclearOnUpdate(WINDOW, false);
  }

  // It fills the window, and has ten units in a pixel.
  void openPane(bool withScrollBars = false, UIFrect_t world = WORLD) {
    UIFcreatePane(PANE, WINDOW, std::nullopt, true);
    int width = 0, height = 0;
    UIFgetWindowSize(WINDOW, width, height);
    // The scroll bars are added between creating the pane and opening it, which place does.
    if (withScrollBars)
      UIFaddScrollBars(PANE, UIFaction_t::standard(), UIFaction_t::standard(), UIFaction_t::standard(), true);
    place(PANE, {{0, 0}, {width, height}}, world);
  }
  void place(UIFwindowId_t pane, UIFrect_t pixels, UIFrect_t world = WORLD) {
    UIFinitWindow(pane, true, false, false, false, UIF_POINTER_CURSOR, true, false, false, false);
    UIFsetWindowDimensions(pane, pixels);
    // A scale of 0.1 pixels to the unit is what makes a pixel ten units wide, and listen's
    // rounding relies on it.
    UIFsetWindowScale(pane, 0.1);
    UIFrect_t view = {{0, 3999}, {1, 0}};
    ASSERT_EQ(UIFopenWindow(pane, world, view), UIF_OK);
    user.settle();
  }

  // Points are noted in hundreds, since a pixel is ten units wide.
  void listen(UIFwindowId_t id, int types) {
    const std::pair<int, std::string> POINTED[] = {{UIF_MOUSE_DOWN, "down"},     {UIF_CLICK, "click"},
                                                   {UIF_DOUBLE_CLICK, "double"}, {UIF_START_DRAG, "start"},
                                                   {UIF_END_DRAG, "end"},        {UIF_MOVE, "move"}};
    // For a kind that was not asked for, types & type is zero, so the action is set for no event.
    // The word is copied into the action because POINTED is gone by the time that the action runs.
    for (const auto& [type, name] : POINTED)
      UIFsetWindowAction(id, types & type, [this, word = name](int, int x, int y, int modifiers) {
        // Adding 50 before dividing rounds to the nearest hundred: 1234 gives 12 and 1250 gives
        // 13. Modifiers appear only when some are held.
        return note(word + " " + std::to_string((x + 50) / 100) + "," + std::to_string((y + 50) / 100) +
                    (modifiers ? " +" + std::to_string(modifiers) : ""));
      });
    UIFsetWindowAction(id, types & UIF_INPUT,
                       [this](int, int key) { return note("key " + std::to_string(key)); });
    UIFsetWindowAction(id, types & UIF_ABORT, [this] { return note("abort"); });
    UIFsetWindowAction(id, types & UIF_CLOSE, [this] { return note("close"); });
    UIFsetWindowAction(id, types & UIF_ACTIVATE, [this](int window, int in) {
      return note((in ? "enter " : "leave ") + std::to_string(window));
    });
    UIFsetWindowAction(id, types & UIF_UPDATE, [this](int, UIFregion_t region, int resized) {
      // The box is kept in a member so that a test can look at it after the action has returned.
      UIFgetRegionsBBox(region, updated);
      return note(resized ? "update resized" : "update");
    });
  }
  // Returns zero so that an action can record its line and give its own result in one statement.
  int note(std::string line) {
    heard_.push_back(std::move(line));
    return 0;
  }
  // Since the last time that this was asked.
  lines_t heard() { return std::exchange(heard_, {}); }

  static UIFrect_t viewOf(UIFwindowId_t id) {
    UIFrect_t view;
    UIFgetWindowView(id, view);
    return view;
  }
  static view_id pane() { return viewportOf(PANE); }

  UIFrect_t updated;  // the box of the last update's region

 private:
  lines_t heard_;

 protected:
  test_user_t user;  // last: actions still run while it ends
};

// GoogleTest finds this by the type of its argument and then shows corners in failures instead of
// raw bytes.
inline void PrintTo(const UIFrect_t& rect, std::ostream* out) {
  *out << "(" << rect.topL.x << "," << rect.topL.y << ")-(" << rect.botR.x << "," << rect.botR.y << ")";
}

}  // namespace kavit
