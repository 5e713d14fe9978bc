/*
 * Puts scroll bars, scroll panes and title bars into a test window and checks where their parts
 * lie, what a pick finds and which value a point on a bar stands for. Parts are moved or switched
 * in place, and the picture is then compared with a full redraw or with an earlier picture, so
 * that remains of the old look show up.
 */
#include <string>

#include "widget_window.h"

namespace kavit {
namespace {

constexpr int BAR = 5;

TEST(ScrollBar, ItsSliderMovesAndStopsAtTheEnds) {
  for (const wgt_gui_style_t style : ALL_STYLES) {
    SCOPED_TRACE(int(style));
    widget_window_t window(style);
    const box_t box{{100, 10}, {119, 400}};
    wgtAddScrollBarData(window.view, BAR, {box, true, {40, 100}});
    window.redrawn();
    // Moves the slider, demands that the picture the move leaves equals a full redraw, and returns
    // the new box of the slider.
    const auto moveTo = [&](int64_t position) {
      wgtMoveScrollBarSlider(window.view, BAR, {40, position}, 0, wgt_placement_t::elevator);
      const screen::surface_t moved = window.picture();
      EXPECT_EQ(difference(moved, window.redrawn()), box_t{}) << position;
      return dtlGetPartBox(window.view, BAR, wgt_part::slider);
    };

    EXPECT_NEAR(middleOf(moveTo(300)).y, 300, 1);
    EXPECT_EQ(dtlPickResource(window.view, {110, 300}), (dtl_pick_t{BAR, wgt_part::slider}));
    EXPECT_EQ(dtlPickResource(window.view, {110, 100}), (dtl_pick_t{BAR, wgt_part::troughBelow}));
    // The positions of five thousand million do not fit into 32 bits and lie far outside the bar.
    // The slider has to stop short of the end, at y 400 - 20 = 380, or at 394 in the openlook
    // style.
    const int endLength = style == wgt_gui_style_t::openlook ? 6 : 20;
    EXPECT_NEAR(moveTo(5'000'000'000).ur.y, box.ur.y - endLength, 1);
    EXPECT_NEAR(moveTo(-5'000'000'000).ll.y, box.ll.y + endLength, 1);
  }
}

// Bars dock only inside a pane.
view_id innerPane(const widget_window_t& window) {
  return window.driver.open("inner=pane:parent=sheet:ll=(0,0):ur=(100,100):border=-1:colours=256");
}

TEST(ScrollPane, SpreadsAnyRangeOverItsTrack) {
  const std::pair<int64_t, int64_t> ranges[] = {
      {0, 1099}, {0, 100'000}, {-900'000'000, 900'000'000}, {999'000'000, 999'005'000}};
  widget_window_t window(wgt_gui_style_t::windows, 400, 160);
  const view_id inner = innerPane(window);
  for (const bool vertical : {true, false}) {
    const view_id bar = wgtCreateScrollPane(inner, BAR, {.vertical = vertical});
    for (const auto& [low, high] : ranges) {
      SCOPED_TRACE(high);
      // A quarter of the way up the range: for -900'000'000 to 900'000'000 that is -450'000'000.
      const int64_t position = low + (high - low) / 4;
      ASSERT_TRUE(wgtRebuildScrollPane(bar, BAR, {vertical, low, high, {10, position}}));
      const auto valueAt = [&](point_t point) {
        return double(wgtScrollValueAt(bar, vertical ? point.y : point.x));
      };
      const double pixel = double(wgtSliderSizeWindows(bar, vertical)) / 17;
      const point_t slider = middleOf(dtlGetPartBox(bar, BAR, wgt_part::slider));

      EXPECT_NEAR(valueAt(slider), double(position), pixel);
      // The high end of the range lies at the upper arrow of a vertical bar and at the right arrow
      // of a horizontal one.
      EXPECT_NEAR(valueAt(dtlGetPartBox(bar, BAR, vertical ? wgt_part::upArrow : wgt_part::rightArrow).ll),
                  double(high), pixel);
      EXPECT_EQ(dtlPickResource(bar, slider), (dtl_pick_t{BAR, wgt_part::slider}));
    }
    wgtCloseWindowBar(bar);
    EXPECT_FALSE(wgtRebuildScrollPane(bar, BAR, {}));
  }
}

TEST(TitleBar, HasButtonsInEveryStyleButWindows) {
  for (const wgt_gui_style_t style : ALL_STYLES) {
    SCOPED_TRACE(int(style));
    widget_window_t window(style, 400, 240);
    const view_id title = wgtCreateTitleBar(window.view, BAR, {"Top layer", true, true});
    const view_id inner = innerPane(window);
    wgtCreateScrollPane(inner, 6, {true, 0, 1000, {300, 600}, wgtDefaultColour, true});
    wgtCreateScrollPane(inner, 7, {false, 0, 1000, {300, 300}});
    // Taken with both panes in place, so that later differences come from the title bar.
    const screen::surface_t plain = window.picture();

    dspSelVp(title);
    const auto pick = dtlPickResource(title, {399 - 20, 12});
    // A pick that finds nothing equals no part, so the left side is false as well when there is no
    // button.
    EXPECT_EQ(pick == (dtl_pick_t{BAR, wgt_part::titleRightButtonPick}), style != wgt_gui_style_t::windows);
    wgtSetTitleBarState(title, BAR, true);
    wgtSetTitleRightButton(title, BAR, true);
    keepPicture("bars_" + std::to_string(int(style)), window.picture());
    EXPECT_FALSE(window.picture() == plain);
    // No full redraw helps here: switching back must itself restore the plain picture.
    wgtSetTitleBarState(title, BAR, false);
    wgtSetTitleRightButton(title, BAR, false);
    EXPECT_TRUE(window.picture() == plain);
  }
}

}  // namespace
}  // namespace kavit
