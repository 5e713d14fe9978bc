/*
 * Drives windows, panes, their views and their scroll bars through UIF calls and a simulated user,
 * then checks return codes, view rectangles, reported events and pixel colours. A pane is
 * typically created and placed and given an action or a listener, and settle lets pending updates
 * run before the result is looked at. heard() hands over the events noted so far and empties the
 * list, and updated is the rectangle of the last update. World rectangles have y growing upwards,
 * while window places count pixels downwards.
 */
#include "device/device.h"
#include "uif/dialogues.h"
#include "uif/windows/geometry.h"
#include "uif/windows/panes.h"
#include "uif/windows/rectangles.h"
#include "uif/windows/views.h"
#include "widgets/widgets.h"

#include "board_window.h"

namespace kavit {
namespace {

using uif::heightOf;
using uif::widthOf;

constexpr int GREEN = 2;

class Windows : public board_window_t {
 protected:
  // A green square, so that the picture tells whether the update came and where the world lies.
  static void paintOnUpdate(UIFwindowId_t id, UIFrect_t square = {{1000, 3000}, {2000, 2000}}) {
    // The action outlives this call, so it keeps its own copy of the square.
    UIFsetWindowAction(id, UIF_UPDATE, [square](UIFwindowId_t window) {
      UIFsetColour(window, GREEN);
      return UIFdrawRectangle(window, square, true);
    });
    UIFupdateWindow(id);
    test_user_t::settle();
  }
  static uif::pixel_size_t sizeOf(UIFwindowId_t id) {
    uif::pixel_size_t size;
    UIFgetWindowSize(id, size.width, size.height);
    return size;
  }
};

TEST(ViewFitting, KeepsToPixelsWorldAndRange) {
  EXPECT_EQ(uif::fitByScale({{0, 49}, {0, 0}}, {100, 50}, 1).view, (UIFrect_t{{0, 49}, {99, 0}}));
  EXPECT_EQ(uif::fitByScale({{0, 49}, {0, 0}}, {100, 50}, 0).view, (UIFrect_t{{0, 49}, {99, 0}}));
  // 1000 units across 100 pixels need 10 units per pixel, so the height grows from 200 to 1000,
  // with 401 of the added units above and 399 below.
  const uif::fitted_view_t shrunk = uif::fitByShrinking({{0, 199}, {999, 0}}, {100, 100});
  EXPECT_EQ(shrunk.view, (UIFrect_t{{0, 600}, {999, -399}}));
  EXPECT_EQ(shrunk.unitsPerPixel, 10);
  EXPECT_EQ(uif::fitByShrinking({}, {100, 100}).unitsPerPixel, 1);
  const uif::fitted_view_t huge =
      uif::fitByShrinking({{-900000000, 900000000}, {900000000, -900000000}}, {1000, 250});
  EXPECT_EQ(widthOf(huge.view) + 1, 4 * (heightOf(huge.view) + 1));

  const UIFrect_t world = {{0, 200}, {200, 0}};
  // The view is 300 wide in a world of 200, so it is cut to 200 and moved down by 50. The next one
  // fits and only slides, by 30 to the right and 10 up; with an empty world it stays put.
  EXPECT_EQ(uif::uifKeepViewInWorld({{50, 250}, {350, 150}}, world), (UIFrect_t{{0, 200}, {200, 100}}));
  EXPECT_EQ(uif::uifKeepViewInWorld({{-30, 40}, {20, -10}}, world), (UIFrect_t{{0, 50}, {50, 0}}));
  EXPECT_EQ(uif::uifKeepViewInWorld({{-30, 40}, {20, -10}}, {}), (UIFrect_t{{-30, 40}, {20, -10}}));
}

TEST_F(Windows, RefuseWhatCannotBe) {
  UIFrect_t view = {{1, 2}, {3, 0}};
  EXPECT_EQ(UIFcreatePane(WINDOW, WINDOW, std::nullopt, true), UIF_PANE_EXISTS);
  EXPECT_EQ(UIFcreatePane(5, 99, std::nullopt, true), UIF_WINDOW_NOT_FOUND);
  EXPECT_EQ(UIFopenWindow(99, WORLD, view), UIF_NOT_FOUND);
  EXPECT_EQ(UIFsetMinimumPaneSize(WINDOW, 1, 1), UIF_PANE_NOT_FOUND);

  UIFcreateWindow(5, UIF_NONE, 0, std::nullopt, UIF_NONE, "");
  // A window that is not visible takes a view and keeps it but gets no viewport, so setting its
  // colour or opening a pane inside it gives UIF_NOT_OPENED.
  EXPECT_EQ(UIFopenWindow(5, WORLD, view), UIF_OK) << "it is not visible";
  EXPECT_EQ(viewportOf(5), 0);
  EXPECT_EQ(viewOf(5), view);
  EXPECT_EQ(UIFsetWorldArea(5, {{0, 10}, {10, 0}}), UIF_OK);
  EXPECT_EQ(UIFsetColour(5, GREEN), UIF_NOT_OPENED);
  UIFcreatePane(6, 5, std::nullopt, true);
  UIFinitWindow(6, true, false, false, false, UIF_POINTER_CURSOR, true, false, false, false);
  EXPECT_EQ(UIFopenWindow(6, WORLD, view), UIF_NOT_OPENED);
  EXPECT_EQ(UIFlimitSize(6, 1, 1, 9, 9), UIF_BAD_OP);
}

TEST_F(Windows, ResizingLaysOutAndRepaints) {
  openPane(true);
  paintOnUpdate(PANE);
  listen(PANE, UIF_UPDATE);
  const uif::pixel_size_t before = sizeOf(PANE), window = sizeOf(WINDOW);
  user.keepPicture("window", pane());

  user.resize(pane(), user.surfaceOf(pane()).width() + 200, user.surfaceOf(pane()).height() + 100);
  user.keepPicture("window_resized", pane());
  EXPECT_EQ(heard(), lines_t{"update resized"});
  EXPECT_EQ(sizeOf(WINDOW).width, window.width + 200);
  EXPECT_NEAR(sizeOf(PANE).width, before.width + 200, 1);
  EXPECT_NEAR(sizeOf(PANE).height, before.height + 100, 1);
  // The scale stays at 10 units per pixel, so 200 more pixels show about 2000 more units of the
  // world instead of a larger picture.
  EXPECT_NEAR(widthOf(viewOf(PANE)), 10 * sizeOf(PANE).width, 10);
  EXPECT_EQ(updated, viewOf(PANE));
  EXPECT_EQ(user.colourAt(pane(), {1500, 2500}), GREEN);

  UIFlimitSize(WINDOW, 400, 300, 2000, 2000);
  user.resize(pane(), 100, 100);
  UIFrect_t outer;
  UIFgetWindowDimensions(WINDOW, outer);
  EXPECT_NEAR(outer.botR.x - outer.topL.x + 1, 400, 1);
  EXPECT_NEAR(outer.botR.y - outer.topL.y + 1, 300, 1);
}

TEST_F(Windows, AShrunkViewStaysPutWhenItIsSetAgain) {
  UIFrect_t view = {{-12345, 23456}, {34567, -4567}};
  UIFsetWindowView(WINDOW, view);
  EXPECT_LE(view.topL.x, -12345);
  EXPECT_GE(view.topL.y, 23456);
  EXPECT_GE(view.botR.x, 34567);
  EXPECT_LT(widthOf(view), 49000);
  UIFrect_t again = view;
  // The first call may widen the view from its 46912 units to fit the window, and writes the
  // result back. A fitted view must then fit as it is, or a program that reads and sets it would
  // see it grow each time.
  UIFsetWindowView(WINDOW, again);
  EXPECT_EQ(widthOf(again), widthOf(view));
}

TEST_F(Windows, UpdateRequestsMerge) {
  openPane();
  listen(PANE, UIF_UPDATE);
  UIFupdateRect(PANE, {{-900, 100}, {-100, 0}});
  user.settle();
  EXPECT_EQ(heard(), lines_t{}) << "outside the view";

  // The two rectangles join to x -300 to 200 and y 400 to 900. The part left of the view is cut
  // off, and one update covers the rest.
  UIFupdateRect(PANE, {{100, 500}, {200, 400}});
  UIFupdateRect(PANE, {{-300, 900}, {150, 800}});
  user.settle();
  EXPECT_EQ(updated, (UIFrect_t{{0, 900}, {200, 400}}));
  EXPECT_EQ(heard().size(), 1u);

  UIFsuspendUpdates(true);
  UIFupdateRect(PANE, {{100, 500}, {200, 400}});
  UIFupdateWindow(WINDOW);
  // Not even a flush delivers an update while they are suspended, but the requests are kept. The
  // one for the whole window takes in the pane, so a single update of its full view follows.
  UIFflushEvents();
  EXPECT_EQ(heard(), lines_t{});
  UIFsuspendUpdates(false);
  user.settle();
  EXPECT_EQ(heard(), lines_t{"update"});
  EXPECT_EQ(updated, viewOf(PANE));

  // Disabling the action holds the request back and does not drop it; the update comes once the
  // action is enabled.
  UIFsetWindowActionEnabled(PANE, UIF_UPDATE | UIF_LATE_UPDATE, false);
  UIFupdateWindow(PANE);
  UIFflushEvents();
  EXPECT_EQ(heard(), lines_t{});
  UIFsetWindowActionEnabled(PANE, UIF_UPDATE, true);
  user.settle();
  EXPECT_EQ(heard(), lines_t{"update"});
}

TEST_F(Windows, DamageThatComesDuringAnUpdateIsKept) {
  openPane();
  listen(PANE, UIF_UPDATE);
  const UIFrect_t late = {{100, 500}, {200, 400}};
  UIFsetWindowAction(PANE, UIF_UPDATE, [&] {
    // This request is made inside an update and must lead to a second one. The action then removes
    // itself, since it would otherwise ask again at every update and never come to rest; the
    // listener still hears both.
    UIFupdateRect(PANE, late);
    return UIFdeleteWindowAction(PANE, UIF_UPDATE);
  });
  UIFupdateWindow(PANE);
  user.settle();
  EXPECT_EQ(heard().size(), 2u);
  EXPECT_EQ(updated, late);
}

TEST_F(Windows, AnUpdateIsClippedToItsDamage) {
  openPane();
  UIFsetWindowAction(PANE, UIF_UPDATE, [] { return UIFdrawRectangle(PANE, WORLD, true); });
  UIFsetColour(PANE, GREEN);
  UIFupdateRect(PANE, {{1000, 3000}, {2000, 2000}});
  user.settle();
  EXPECT_EQ(user.colourAt(pane(), {1500, 2500}), GREEN);
  EXPECT_NE(user.colourAt(pane(), {2500, 2500}), GREEN);
  UIFdrawRectangle(PANE, WORLD, true);
  EXPECT_EQ(user.colourAt(pane(), {2500, 2500}), GREEN) << "the clip ends with the update";
}

TEST_F(Windows, APaneThatGoesUncoversWhatIsBelow) {
  openPane();
  paintOnUpdate(PANE);
  UIFcreatePane(3, WINDOW, "Cover", true);
  place(3, {{50, 50}, {350, 300}});
  user.keepPicture("covered", pane());
  EXPECT_NE(user.colourAt(pane(), {1500, 2500}), GREEN);

  // Hiding takes away the pane and its title bar, and the pane below is painted anew by its own
  // update action. Showing it brings both back.
  UIFhideWindow(3);
  EXPECT_EQ(UIFdrawLine(3, {0, 0}, {9, 9}), UIF_OK);
  user.settle();
  EXPECT_EQ(user.colourAt(pane(), {1500, 2500}), GREEN);
  EXPECT_EQ(viewportOf(UIFrecordClass::titleBar), 0);
  UIFshowWindow(3);
  user.settle();
  EXPECT_NE(user.colourAt(pane(), {1500, 2500}), GREEN);
  EXPECT_NE(viewportOf(UIFrecordClass::titleBar), 0);
}

TEST_F(Windows, DuplicatesShowTheSameAndOutliveTheirHead) {
  UIFcreatePane(PANE, WINDOW, std::nullopt, true);
  place(PANE, {{0, 0}, {300, 300}});
  UIFduplicatePane(3, PANE, std::nullopt, true);
  place(3, {{310, 0}, {610, 300}});
  paintOnUpdate(PANE);
  EXPECT_EQ(user.colourAt(pane(), {1500, 2500}), GREEN);
  EXPECT_EQ(user.colourAt(viewportOf(3), {1500, 2500}), GREEN);

  UIFsetDuplication(PANE, false);
  UIFclearWindow(PANE);
  EXPECT_NE(user.colourAt(pane(), {1500, 2500}), GREEN);
  EXPECT_EQ(user.colourAt(viewportOf(3), {1500, 2500}), GREEN);

  UIFdestroyWindow(PANE);
  // Cleared first, so that the green seen below must come from an update. The action was set on
  // PANE, and the duplicate still runs it after PANE is gone.
  UIFclearWindow(3);
  UIFupdateWindow(WINDOW);
  user.settle();
  EXPECT_EQ(user.colourAt(viewportOf(3), {1500, 2500}), GREEN);
}

TEST_F(Windows, ADuplicateThatOpensLaterDrawsInTheSameColour) {
  UIFcreatePane(PANE, WINDOW, std::nullopt, true);
  place(PANE, {{0, 0}, {300, 300}});
  UIFsetColour(PANE, GREEN);
  UIFduplicatePane(3, PANE, std::nullopt, true);
  place(3, {{310, 0}, {610, 300}});
  paintOnUpdate(PANE);
  EXPECT_EQ(user.colourAt(pane(), {1500, 2500}), GREEN);
  EXPECT_EQ(user.colourAt(viewportOf(3), {1500, 2500}), GREEN);
}

TEST_F(Windows, ThePieceOfASplitPaneActsUnderThatPanesId) {
  constexpr UIFwindowId_t PIECE = -32100;
  UIFcreatePane(PANE, WINDOW, std::nullopt, true);
  place(PANE, {{0, 0}, {300, 300}});
  paintOnUpdate(PANE);
  UIFsetGrid(7, 1000, 1000, {0, 0});
  UIFuseWindowGrid(PANE, 7);
  UIFsetWindowAction(PANE, UIF_CLICK, [this](int id, int x, int y) {
    return note(std::to_string(id) + ": " + std::to_string(x) + "," + std::to_string(y));
  });
  ASSERT_TRUE(
      vcfDefineViewport("gra$pane$-32100=pane:parent=gra$graphics$1:ll=(50,20):ur=(100,100):"
                        "colours=256:track:"));
  UIFadoptSplitPane(PANE, vopen("gra$pane$-32100"));
  user.settle();
  EXPECT_EQ(user.colourAt(viewportOf(PIECE), {1500, 2500}), GREEN);
  // The grid of PANE applies in the piece: {1200, 2900} goes to the nearest multiples of 1000,
  // {1000, 3000}, and the action gets 2, the id of PANE.
  user.click(viewportOf(PIECE), {1200, 2900});
  EXPECT_EQ(heard(), lines_t{"2: 1000,3000"});
}

TEST_F(Windows, APressOnATitleChoosesTheCurrentPane) {
  UIFsetCurrentWindowMode(UIF_CURRENT_PER_WINDOW);
  for (const UIFwindowId_t id : {2, 3}) {
    UIFcreatePane(id, WINDOW, "Pane", true);
    place(id, {{310 * (id - 2), 0}, {310 * (id - 2) + 300, 300}});
  }
  const auto currentAfterPress = [&](UIFwindowId_t id, screen::button_t button) {
    const view_id bar = viewportOf(UIFrecordClass::titleBar, id);
    const box_t box = dtlGetDialogWindow(bar);
    user.click(bar, {(box.ll.x + box.ur.x) / 2, (box.ll.y + box.ur.y) / 2}, button);
    UIFapplyToCurrent(UIF_NONE, [this](int current) { return note(std::to_string(current)); });
    return heard();
  };
  EXPECT_EQ(currentAfterPress(2, screen::button_t::left), lines_t{"2"});
  EXPECT_EQ(currentAfterPress(3, screen::button_t::left), lines_t{"3"});
  // The middle button does not choose: on pane 2 it leaves 3 current, and on 3 itself it ends
  // that, so UIFapplyToCurrent has nothing to call the function for.
  EXPECT_EQ(currentAfterPress(2, screen::button_t::middle), lines_t{"3"});
  EXPECT_EQ(currentAfterPress(3, screen::button_t::middle), lines_t{});
}

TEST_F(Windows, PixelsAreNarrowedToTheShapeOfAView) {
  UIFrect_t pixels = {{0, 0}, {199, 199}};
  double scale = 0;
  // The view is 100 by 50 units, so of 200 by 200 pixels it uses 200 by 100, centred in rows 50 to
  // 149, at 2 pixels per unit.
  UIFaspectMatchPixels({{0, 49}, {99, 0}}, pixels, scale);
  EXPECT_EQ(pixels, (UIFrect_t{{0, 50}, {199, 149}}));
  EXPECT_EQ(scale, 2);
}

TEST_F(Windows, TheAboutDialogueCentresVersionAndYears) {
  constexpr UIFdialogueId_t ABOUT = -32766;
  UIFsetCopyrightInfo("Name", "4.7", 1989, 1991);
  for (const auto& [item, text] : {std::pair{-32700, "Name"},
                                   {-32699, "      Version 4.7"},
                                   {-32691, "                  1989, 1990, 1991"}}) {
    std::string value;
    UIFgetItemValue(ABOUT, item, value);
    EXPECT_EQ(value, text);
  }
}

TEST_F(Windows, TitleBarButtonsCloseAndEnlarge) {
  wgtSetGuiStyle(wgt_gui_style_t::motif);
  UIFenableOldStyleTitleBars(true);
  UIFcreateWindow(5, UIF_NONE, 0, "Small", UIF_NONE, "");
  place(5, {{700, 100}, {1099, 399}});
  listen(5, UIF_CLOSE);
  const view_id bar = viewportOf(UIFrecordClass::titleBar);
  const auto button = [&](bool left) {
    const box_t box = dtlGetDialogWindow(bar);
    // This is 21 pixels turned into the units of the bar: if 400 pixels are 4000 units, the inset
    // is 210. It is worked out anew at each call, because enlarging the window changes its width.
    const coord_t inset = 21 * (box.ur.x - box.ll.x) / sizeOf(5).width;
    return point_t{left ? box.ll.x + inset : box.ur.x - inset, (box.ll.y + box.ur.y) / 2};
  };
  user.keepPicture("title_bar", bar);
  // A press on one button that is released on the other is no click on either. The real click
  // below only reports the close, so window 5 is still there to be enlarged.
  user.drag(bar, button(true), button(false));
  EXPECT_EQ(heard(), lines_t{});
  user.click(bar, button(true));
  EXPECT_EQ(heard(), lines_t{"close"});

  const int width = sizeOf(5).width;
  user.click(bar, button(false));
  EXPECT_GT(sizeOf(5).width, 1200);
  user.click(bar, button(false));
  EXPECT_NEAR(sizeOf(5).width, width, 1);
}

TEST_F(Windows, HidingTheApplicationKeepsHiddenWindowsHidden) {
  UIFdisplayCopyright(true);
  user.settle();
  user.keepPicture("about_window", viewportOf(UIF_ABOUT_WINDOW));
  EXPECT_EQ(user.screen.shownWindows().size(), 2u);
  // Closed on its own, this window must stay away when the application is shown again, while
  // Board, hidden only with the application, comes back.
  user.screen.askToClose(user.screen.windowTitled("Test"));
  user.settle();
  UIFsetApplicationVisible(false);
  EXPECT_EQ(user.screen.shownWindows().size(), 0u);
  UIFsetApplicationVisible(true);
  EXPECT_EQ(user.screen.shownWindows(), std::vector{user.screen.windowTitled("Board")});
}

// ---- Scrolling

class Scrolling : public Windows {
 protected:
  static view_id bar(bool vertical) { return UIFfindWindow(PANE)->bar(vertical).viewport; }
  // The middle of the stretch of the bar on which this part is picked.
  static point_t pointOn(bool vertical, wgt_part_kind_t part) {
    // Walks along the middle line of the bar one unit at a time: if the part is hit from 40 to 60,
    // the 11th of the 21 points, 50, is returned. A part that is nowhere on the bar makes at()
    // throw, which fails the test.
    const box_t box = dtlGetDialogWindow(bar(vertical));
    UIFselVp(bar(vertical));
    std::vector<point_t> hits;
    for (coord_t along = 0; along <= (vertical ? box.ur.y : box.ur.x); ++along) {
      const point_t point = vertical ? point_t{box.ur.x / 2, along} : point_t{along, box.ur.y / 2};
      if (const auto pick = dtlPickResource(bar(vertical), point); pick && pick->kind == part)
        hits.push_back(point);
    }
    return hits.at(hits.size() / 2);
  }
};

TEST_F(Scrolling, KeysPanAndZoomTheView) {
  openPane(true);
  paintOnUpdate(PANE, {{3500, 3000}, {9000, 2000}});
  user.move(pane(), {500, 500});
  const UIFrect_t start = viewOf(PANE);
  // Pans half a view to the right, so the old middle becomes the left edge. The rectangle reaches
  // from 3500 to 9000: 8500 comes into view green, and 3300 stays free.
  vddPushInput("\033fx\n");
  user.settle();
  EXPECT_NEAR(viewOf(PANE).topL.x, start.topL.x + widthOf(start) / 2, 20);
  EXPECT_EQ(user.colourAt(pane(), {8500, 2500}), GREEN) << "the uncovered strip is drawn";
  EXPECT_NE(user.colourAt(pane(), {3300, 2500}), GREEN);

  user.tap(screen::KEY_F1 + 8);
  EXPECT_NEAR(widthOf(viewOf(PANE)), widthOf(start) * 3 / 4, widthOf(start) / 10);
  vddPushInput("\033fO\n");
  user.settle();
  EXPECT_GT(widthOf(viewOf(PANE)), widthOf(start));
  EXPECT_EQ(user.colourAt(pane(), {8500, 2500}), GREEN);

  const UIFrect_t before = viewOf(PANE);
  UIFdisableEvents(UIF_WINDOW_EVENTS);
  user.tap(screen::KEY_F1 + 8);
  EXPECT_EQ(viewOf(PANE), before);
}

TEST_F(Scrolling, AHeldArrowRepeatsThirtyTimesASecondUntilItIsLeft) {
  openPane(true);
  int steps = 0;
  UIFsetWindowAction(PANE, UIF_VERTICAL_SCROLL,
                     [&](int, int code) { return steps += code == UIF_STEP_DOWN; });
  const point_t arrow = pointOn(true, wgt_part::downArrow);
  user.move(bar(true), arrow);
  user.press();
  user.wait(300);
  // One step comes with the press itself, and the repeats begin only after a pause. The next 1000
  // then bring about 30 more, 31 in all.
  EXPECT_EQ(steps, 1);
  user.wait(1000);
  EXPECT_NEAR(steps, 31, 2);

  const int before = steps;
  UIFsuspendUpdates(true);
  user.wait(200);
  UIFsuspendUpdates(false);
  EXPECT_EQ(steps, before) << "nothing could be drawn";
  // Leaving the arrow ends the repeating: coming back with the button still down adds no step.
  user.move(bar(true), pointOn(true, wgt_part::troughBelow));
  user.move(bar(true), arrow);
  user.wait(200);
  user.release();
  EXPECT_EQ(steps, before);
}

TEST_F(Scrolling, TheSliderMovesTheViewAcrossTheWholeRange) {
  constexpr coord_t FAR = 900000000;
  openPane(true, {{-FAR, FAR}, {FAR, -FAR}});
  listen(PANE, UIF_START_DRAG);
  const point_t slider = pointOn(false, wgt_part::slider);
  // The slider starts in the middle of the range, at about 0, and the arrow marks the right end,
  // so half the way between them stands for FAR / 2, or 450000000.
  const point_t quarter = {slider.x + (pointOn(false, wgt_part::rightArrow).x - slider.x) / 2, slider.y};
  user.drag(bar(false), slider, quarter);
  EXPECT_NEAR(viewOf(PANE).topL.x, FAR / 2, FAR / 20);
  EXPECT_NEAR(pointOn(false, wgt_part::slider).x, quarter.x, 10);

  // Released over the pane, at its left edge.
  user.move(bar(false), quarter);
  user.press();
  user.move(bar(false), slider);
  // The drag goes on when the pointer leaves the bar, and its place over the pane still counts:
  // the left edge means the left end of the range, -FAR.
  user.move(pane(), viewOf(PANE).topL);
  user.release();
  EXPECT_NEAR(viewOf(PANE).topL.x, -FAR, 100);
  const UIFrect_t view = viewOf(PANE);
  user.drag(pane(), {view.topL.x + 500, 500}, {view.topL.x + 2000, 500});
  EXPECT_EQ(heard().size(), 1u) << "later drags are not swallowed";
}

TEST_F(Scrolling, ASliderWithARangeOfItsOwnStaysWhereItIsDropped) {
  openPane(true);
  UIFsbarControl(PANE, false, false);
  UIFsetScrollLimits(PANE, false, 0, 10000);
  UIFposThumb(PANE, false, 3000, 1000);
  const point_t slider = pointOn(false, wgt_part::slider);
  // Nothing in the test places the slider again after the drop, so it has to keep its new place by
  // itself instead of going back to 3000.
  user.drag(bar(false), slider, {slider.x + 100, slider.y});
  EXPECT_NEAR(pointOn(false, wgt_part::slider).x, slider.x + 100, 3);
}

TEST_F(Scrolling, TheMiddleButtonSizesTheSliderByADragAlone) {
  openPane(true);
  const UIFrect_t start = viewOf(PANE);
  const point_t trough = pointOn(false, wgt_part::troughRight);
  user.move(bar(false), trough);
  user.press(screen::button_t::middle);
  user.wait(400);
  user.release(screen::button_t::middle);
  EXPECT_EQ(viewOf(PANE), start);
  user.drag(bar(false), trough, {trough.x + 30, trough.y}, screen::button_t::middle);
  EXPECT_GT(widthOf(viewOf(PANE)), 0);
  EXPECT_NE(viewOf(PANE), start);
}

TEST_F(Scrolling, PagingStopsAtTheWorldsEdge) {
  openPane(true, {{0, 7000}, {20000, -1000}});
  for (int page = 0; page < 2; ++page) user.click(bar(true), pointOn(true, wgt_part::troughAbove));
  user.keepPicture("paged", pane());
  EXPECT_NEAR(viewOf(PANE).topL.y, 7000, 50);
  const UIFrect_t atEdge = viewOf(PANE);
  user.click(bar(true), pointOn(true, wgt_part::upArrow));
  EXPECT_EQ(viewOf(PANE), atEdge);
  EXPECT_EQ(UIFposThumb(PANE, true, 0, 10), UIF_BAD_OP);
}

TEST_F(Scrolling, ThePointerNearAnEdgeScrolls) {
  openPane(true);
  UIFsetAutoScroll(PANE, true);
  paintOnUpdate(PANE);
  const UIFrect_t start = viewOf(PANE);
  user.move(pane(), {3000, 2000});
  EXPECT_EQ(viewOf(PANE), start);
  // This is close enough to the edge for the first step, a twentieth of the width, to come at
  // once; a further 100 of waiting brings the total to about four steps.
  user.move(pane(), {start.botR.x - 50, 2000});
  EXPECT_NEAR(viewOf(PANE).topL.x, start.topL.x + widthOf(start) / 20, widthOf(start) / 50);
  user.wait(100);
  EXPECT_NEAR(viewOf(PANE).topL.x, start.topL.x + 4 * widthOf(start) / 20, widthOf(start) / 15);

  // The pointer goes along with the picture, and so leaves the edge.
  UIFsetJumpCursor(PANE, true);
  user.wait(100);
  const UIFrect_t resting = viewOf(PANE);
  user.wait(100);
  EXPECT_EQ(viewOf(PANE), resting);
}

TEST_F(Scrolling, AttachedPanesFollowAndSurviveTheBarsOwner) {
  UIFcreatePane(PANE, WINDOW, std::nullopt, true);
  UIFaddScrollBars(PANE, UIFaction_t::standard(), nullptr, nullptr, false);
  place(PANE, {{0, 200}, {600, 400}});
  UIFcreatePane(3, WINDOW, std::nullopt, true);
  place(3, {{0, 0}, {600, 190}});
  // Pane 3 now follows PANE sideways. When PANE is destroyed, pane 3 has to let go of the bar it
  // shared, so dragging the thumb gives UIF_NO_SCROLL_BAR.
  ASSERT_EQ(UIFattachPane(3, PANE, false, true), UIF_OK);
  UIFscroll(PANE, UIF_PAGE_RIGHT, 0, 0);
  EXPECT_GT(viewOf(PANE).topL.x, 2500);
  EXPECT_NEAR(viewOf(3).topL.x, viewOf(PANE).topL.x, 60);
  UIFdestroyWindow(PANE);
  EXPECT_EQ(UIFdragThumb(3, false), UIF_NO_SCROLL_BAR);
}

}  // namespace
}  // namespace kavit
