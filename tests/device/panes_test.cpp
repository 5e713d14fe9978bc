// Windows and their panes: layout, stacking, what is drawn where, and what the application is told.
#include "device/viewports/drawing_target.h"
#include "support/look_for.h"

#include "window_fixture.h"

using namespace kavit;
using screen::pixel_box_t;

namespace {

using Panes = window_fixture_t;
using L = order_list_t;

TEST_F(Panes, FindTheirPlaceInTheParent) {
  // Corners are percentages with y upwards, boxes are pixels with y downwards, and left is what
  // remains for the main view. A tiled pane becomes a strip along a whole edge: 30 to 60 across
  // and 5 to 10 up gives the lowest 30 rows. A floating pane takes nothing away. One widened to
  // its minimum is pushed back inside, from 360 to 300, and cut to the window if it is still too
  // wide.
  const struct {
    const char* keys;
    pixel_box_t place, left;
  } cases[] = {
      {"ll=(0,90):ur=(100,100):forcetile", {0, 0, 400, 30}, {0, 30, 400, 270}},
      {"ll=(30,5):ur=(60,10):forcetile", {0, 270, 400, 30}, {0, 0, 400, 270}},
      {"ll=(0,0):ur=(20,20):forcetile", {0, 0, 80, 300}, {80, 0, 320, 300}},  // equal extents
      {"ll=(99,0):ur=(100,100):forcetile:minwidth=16", {384, 0, 16, 300}, {0, 0, 384, 300}},
      {"ll=(0,0):ur=(20,20)", {0, 240, 80, 60}, {0, 0, 400, 300}},
      {"ll=(90,0):ur=(95,20):minwidth=100", {300, 240, 100, 60}, {0, 0, 400, 300}},
      {"ll=(90,0):ur=(95,20):minwidth=500", {0, 240, 400, 60}, {0, 0, 400, 300}},
      {"ll=(0,0):ur=(50,100):mintop=50", {0, 50, 200, 250}, {0, 0, 400, 300}},
      {"ll=(0,0):ur=(50,100):mintop=50:dontcrop", {0, 0, 200, 300}, {0, 0, 400, 300}},
  };
  for (const auto& row : cases) {
    const view_id pane = openPane("pane", row.keys);
    EXPECT_EQ(stateOf(pane).windowBox, row.place) << row.keys;
    EXPECT_EQ(stateOf(view).areaA, row.left) << row.keys;
    // The name is used again by the next row, and deleting the pane must give its strip back to
    // the main view.
    vcfDeleteViewport("pane");
    EXPECT_EQ(stateOf(view).areaA, picture().box()) << row.keys;
  }
}

TEST_F(Panes, OneWithoutRoomTakesNoStripAndNoOrders) {
  // Zero width leaves the pane iconised, and orders written to it reach no pixel.
  const view_id pane = openPane("pane", "ll=(0,0):ur=(0,100):forcetile");
  EXPECT_EQ(visIconised(pane), 1);
  EXPECT_EQ(stateOf(view).areaA, picture().box());
  write(pane, L().at(RFILLOP, {{0, 0}, {9000, 9000}}));
  EXPECT_EQ(count(1), 0);
}

TEST_F(Panes, AResizeLaysThemOutAgainAndTellsTheApplication) {
  const view_id floating = openPane("note", "ll=(0,50):ur=(50,100):border=-1");
  const view_id bar = openPane("bar", "ll=(0,99):ur=(100,100):minheight=20:forcetile:border=-1");
  const view_id button = openPane("button", "ll=(0,0):ur=(10,100)", "bar");
  input();

  user.resize(window, 200, 120);
  // Each pane is told before the view it lies in: bar and its child button, then note, and main at
  // the end.
  EXPECT_EQ(input(), "<v bar><w><r><v button><w><r><v note><w><r><v main><w><r>");
  // The button takes its 20 pixels, 10 percent of 200, from the bar and not from the main view.
  // Its own area is a pixel smaller on each side for the border.
  EXPECT_EQ(stateOf(bar).areaA, (pixel_box_t{20, 0, 180, 20}));
  EXPECT_EQ(stateOf(button).areaA, (pixel_box_t{1, 1, 18, 18}));
  // The bar keeps its minimum of 20 rows, so the floating pane gets half of the 100 rows below it.
  EXPECT_EQ(stateOf(floating).windowBox, (pixel_box_t{0, 20, 100, 50}));

  point_t ll, ur;
  ASSERT_EQ(vgetWindowExtent(floating, EXTENT_OUTER, ll, ur), VIEW_OK);
  // The extent is in the parent's coordinates with y upwards, and the upper right corner is still
  // inside.
  EXPECT_EQ((box_t{ll, ur}), (box_t{{0, 50}, {99, 99}}));
  EXPECT_EQ(vgetWindowExtent(floating, EXTENT_ON_SCREEN, ll, ur), VIEW_FAILED);
}

TEST_F(Panes, ADockedOneKeepsASingleStripWhenItsAreaIsSet) {
  const view_id bar = openPane("bar", "ll=(0,90):ur=(100,100):forcetile");
  // The corners come in the wrong order and reach beyond the parent. What counts is 80 to 100
  // percent upwards, the top 60 rows, and they replace the old strip of 30.
  vsetPaneArea(bar, 100, 120, -5, 80);
  EXPECT_EQ(stateOf(bar).windowBox, (pixel_box_t{0, 0, 400, 60}));
  EXPECT_EQ(stateOf(view).areaA, (pixel_box_t{0, 60, 400, 240}));
}

TEST_F(Panes, OrdersSpareWhatLiesOnTop) {
  const view_id lower = openPane("lower", "ll=(0,0):ur=(50,50):border=-1");
  const view_id upper = openPane("upper", "ll=(25,25):ur=(75,75):border=5");
  // The rectangle is far larger than any pane, so the counts show the clipping alone.
  const auto fill = [&](view_id in, int colour) {
    showPixels(in);
    write(in, L().set(COLOUROP, colour).at(RFILLOP, {{-9, -9}, {999, 999}}));
  };
  EXPECT_TRUE(vredrawPaneBorder(upper));
  // Filling from front to back makes each later fill prove that it spares the panes above it.
  fill(upper, 2);
  fill(lower, 3);
  fill(view, 4);
  // The border takes one pixel on each side of the 200 by 150 pane.
  EXPECT_EQ(count(2), 198 * 148);
  EXPECT_EQ(count(5), 200 * 150 - 198 * 148);
  // The upper pane hides a corner of 100 by 75. The visibility is 1 for a pane partly covered and
  // 0 for one in full view.
  EXPECT_EQ(count(3), 200 * 150 - 100 * 75);
  EXPECT_EQ(count(0), 0);
  EXPECT_EQ(vgetVisibility(lower), 1);

  vpopToFront(lower);
  fill(lower, 3);
  EXPECT_EQ(count(3), 200 * 150);
  EXPECT_EQ(vgetVisibility(lower), 0);
}

TEST_F(Panes, ACoveredOneStillTakesItsAttributes) {
  const view_id covered = openPane("covered", "ll=(0,0):ur=(50,50):border=-1");
  const view_id cover = openPane("cover", "ll=(0,0):ur=(60,60)");
  // Not a pixel is drawn, but the colour has to be kept: the fill after the cover is gone names
  // none and still comes out in 6.
  write(covered, L().set(COLOUROP, 6).at(RFILLOP, {{0, 0}, {16000, 16000}}));
  EXPECT_EQ(count(6), 0);

  vclose(cover);
  showPixels(covered);
  write(covered, L().at(RFILLOP, {{0, 0}, {9, 9}}));
  EXPECT_EQ(count(6), 100);
}

TEST_F(Panes, ColoursDoNotLeakBetweenWindows) {
  const view_id other = driver.openWindow("other", 50, 50);
  write(view, L().set(COLOUROP, 2));
  write(other, L().set(COLOUROP, 3));
  // The other window set its colour last, and this fill must still use the 2 of its own stream.
  write(view, L().at(RFILLOP, {{0, 0}, {9, 9}}));
  EXPECT_EQ(count(2), 100);
}

TEST_F(Panes, APendingClipStaysInsideTheArea) {
  const view_id pane = openPane("pane", "ll=(0,50):ur=(25,100):border=-1");
  showPixels(pane);
  // The pane is 100 pixels wide, so a clip from 90 to 500 is cut at its edge and leaves 10 by 10.
  vddSetPendingPosition(pane, {90, 0}, {500, 9});
  write(pane, L().set(COLOUROP, 2).at(RFILLOP, {{0, 0}, {999, 999}}));
  EXPECT_EQ(count(2), 10 * 10);

  write(pane, L().box(WINDOWOP, {{100, 0}, {99, 9}}));  // nothing is left of it within the limits
  vddSetPendingPosition(pane, {0, 0}, {500, 9});
  write(pane, L().set(COLOUROP, 3).at(RFILLOP, {{-99, 0}, {999, 999}}));
  EXPECT_EQ(count(3), 100 * 150);
}

TEST_F(Panes, ClosingOneAsksForWhatItCovered) {
  openPane("far", "ll=(90,90):ur=(100,100)");
  showPixels(openPane("lower", "ll=(0,0):ur=(50,50):border=-1"));
  const view_id upper = openPane("upper", "ll=(25,25):ur=(75,75)");
  // This pixel lies in both upper and lower, so closing upper puts the pointer into lower, which
  // is the last thing reported.
  user.move(window, {150, 200});
  input();

  // The redraw is asked for while the pane is still open and its handle good.
  vredrawUnderPane(upper);
  vclose(upper);
  // The rectangle is the overlap in lower's own coordinates. The pane named far was not covered
  // and is told nothing.
  EXPECT_EQ(input(), "<v main><r><v lower><R 100 75 199 149><e lower>");
}

TEST_F(Panes, CloseWithTheirWindowAndHandlesAreNeverUsedAgain) {
  const view_id pane = openPane("pane", "ll=(0,0):ur=(100,100)");
  user.move(window, {10, 10});
  input();
  std::vector<view_id> closed;
  vsetCloseHook([&](view_id stream) { closed.push_back(stream); });
  // The place is read before the close, for the window opened later under the same name must come
  // back to it.
  const pixel_box_t place = screen::placeOf(window);

  vclose(view);
  EXPECT_EQ(closed, (std::vector{view, pane}));
  EXPECT_TRUE(user.shownWindows().empty());
  EXPECT_EQ(ginGetViewStream(), NO_VIEW);
  EXPECT_EQ(vddInputViewport(), nullptr);

  const view_id again = vopen("main");
  // A new handle is larger than those already given out, so a stale one cannot name the new
  // window. Opening a name that is open returns the handle it has.
  EXPECT_GT(again, pane);
  EXPECT_EQ(vopen("main"), again);
  EXPECT_EQ(screen::placeOf(driver.windowOf(again)), place);
}

TEST_F(Panes, SplitAtWholePixels) {
  const view_id pane = openPane("pane", "ll=(0,0):ur=(25.25,100)");
  const std::string names[] = {"left", "lower", "upper"};
  std::vector<view_id> parts;
  // A bad mode is only logged. The pane stays whole and is split below.
  EXPECT_EQ(logOf([&] { vsplitPane(pane, 8, 50, 50, names, parts); }), "ERROR : splitPane bad splitMode 8\n");

  ASSERT_EQ(vsplitPane(pane, SPLIT_LEFT_WHOLE, 50, 25, names, parts), VIEW_OK);
  // The pane is 101 pixels wide, and half of that is cut to 50 for the left part, so the others
  // get the remaining 51. The 25 percent of the height gives the lower part 75 rows.
  EXPECT_EQ(stateOf(parts[0]).windowBox, (pixel_box_t{0, 0, 50, 300}));
  EXPECT_EQ(stateOf(parts[1]).windowBox, (pixel_box_t{50, 225, 51, 75}));
  EXPECT_EQ(stateOf(parts[2]).windowBox, (pixel_box_t{50, 0, 51, 225}));
  // The parts replace the pane, and its name can no longer be found.
  EXPECT_EQ(vfindViewportByName("pane"), nullptr);
}

TEST_F(Panes, ADockedPaneIsSplitWithinItsOwnStrip) {
  const view_id pane = openPane("pane", "ll=(0,0):ur=(50,100):forcetile");
  const std::string names[] = {"left", "right"};
  std::vector<view_id> parts;
  ASSERT_EQ(vsplitPane(pane, SPLIT_LEFT_RIGHT, 50, 0, names, parts), VIEW_OK);
  // Half is taken of the pane's 200 pixels and not of the window's 400.
  EXPECT_EQ(stateOf(parts[0]).windowBox, (pixel_box_t{0, 0, 100, 300}));
}

TEST_F(Panes, WindowsComeBackWithTheMainOneUnlessTheApplicationHidThem) {
  const view_id second = driver.openWindow("second", 50, 50);
  // Opened unmapped, this window counts as hidden by the application.
  const view_id hidden = driver.open("hidden=graphics:ll=(0,0):ur=(9,9):colours=16:unmapped");
  EXPECT_TRUE(visIconic(hidden));
  input();
  viconiseAll();
  EXPECT_TRUE(user.shownWindows().empty());

  // Showing the main window brings back those iconised with it, but not the one that was hidden
  // before.
  screen::showWindow(window);
  EXPECT_FALSE(visIconic(second));
  EXPECT_TRUE(visIconic(hidden));
  EXPECT_TRUE(begins(input(), "<D>"));
  vsetWindowHidden(hidden, false);
  vsetWindowHidden(view, true);
  EXPECT_FALSE(visIconic(hidden));
  EXPECT_TRUE(visIconic(view));
}

}  // namespace
