/*
 * Draws into a pane and judges the result by the colours of points on the screen. The fixture
 * opens the pane and sets its colour to INK; inked then asks about one point and inkIn counts the
 * inked pixels of a rectangle. Where a result appears only once events have been handled, as with
 * updates and grids, the test calls user.settle() before it looks. Text measures, colour maps and
 * regions are checked by their values.
 */
#include <array>

#include "support/scratch_directory.h"
#include "uif/drawing/text.h"

#include "board_window.h"

namespace kavit {
namespace {

constexpr int INK = 2;

class Drawing : public board_window_t {
 protected:
  void SetUp() override {
    // The pane needs the board window of the base class, and the colour needs the pane.
    board_window_t::SetUp();
    openPane();
    UIFsetColour(PANE, INK);
  }
  // Within a pixel of the point.
  bool inked(point_t point) const {
    // Nine samples around the point, which allows for rounding.
    return inkIn({{point.x - 10, point.y + 10}, {point.x + 10, point.y - 10}}) > 0;
  }
  // Ten units make a pixel, so each step meets the next one. Both borders are included, and the
  // top left must really be above and left of the bottom right.
  int inkIn(UIFrect_t rect) const {
    int count = 0;
    for (coord_t y = rect.botR.y; y <= rect.topL.y; y += 10)
      for (coord_t x = rect.topL.x; x <= rect.botR.x; x += 10) count += user.colourAt(pane(), {x, y}) == INK;
    return count;
  }
};

TEST_F(Drawing, ThePenGoesOnFromTheCurrentPoint) {
  UIFmoveTo(PANE, {1000, 1000});
  UIFdrawRectangle(PANE, {{4000, 3000}, {5000, 2000}}, false);
  // Neither the rectangle nor a polygon without points moves the current point, so the line starts
  // at 1000 1000 and ends at 2000 1000.
  UIFdrawPolygon(PANE, {}, true, true);
  UIFdrawLineRel(PANE, {1000, 0});
  EXPECT_TRUE(inked({1500, 1000}));
  // Each offset counts from the corner before: 2000 1500, then 3000 1500, then 3000 2500. The
  // slanting side is at height 2300 for x 2800, so 1800 is inside; for x 2200 it is at 1700, so
  // 2300 is outside.
  UIFdrawPolygonRel(PANE, std::array<UIFpoint_t, 3>{{{0, 500}, {1000, 0}, {0, 1000}}}, true, true);
  EXPECT_TRUE(inked({2800, 1800}));
  EXPECT_FALSE(inked({2200, 2300}));
  // Level at 1500, which shows that the closed polygon has left the pen at its first corner.
  UIFdrawLineTo(PANE, {1000, 1500});
  EXPECT_TRUE(inked({1500, 1500}));

  UIFsetDrawMode(PANE, UIF_XOR);
  // Drawn twice in this mode, the circle cancels itself and the triangle is as before.
  for (int times = 0; times < 2; ++times) UIFdrawCircle(PANE, {2800, 1800}, 400, true);
  EXPECT_TRUE(inked({2800, 1800}));
  user.keepPicture("shapes", pane());
}

TEST_F(Drawing, AnArcPassesThroughItsMiddlePoint) {
  UIFdrawArc(PANE, {1000, 2000}, {1500, 2500}, {2000, 2000});
  UIFdrawArc(PANE, {3000, 2000}, {3500, 1500}, {4000, 2000});
  // Three points on a straight line make no arc, and nothing is drawn.
  UIFdrawArc(PANE, {5000, 1000}, {5000, 2000}, {5000, 3000});
  EXPECT_TRUE(inked({1500, 2500}) && inked({3500, 1500}));
  EXPECT_FALSE(inked({1500, 1500}) || inked({3500, 2500}) || inked({5000, 2000}));
}

TEST_F(Drawing, ErasingUnderDamageControlAsksForAnUpdate) {
  listen(PANE, UIF_UPDATE);
  UIFsetDrawMode(PANE, UIF_ERASE);
  UIFdrawLine(PANE, {100, 100}, {200, 150});
  user.settle();
  EXPECT_EQ(heard(), lines_t{});
  UIFsetDamageControl(PANE, true);
  UIFdrawLine(PANE, {100, 100}, {200, 150});
  user.settle();
  // The box of the line, one unit larger at the top and on the right.
  EXPECT_EQ(updated, (UIFrect_t{{100, 151}, {201, 100}}));
}

TEST_F(Drawing, TextIsDeclutteredCutAndMeasured) {
  const UIFrect_t line = {{1000, 1200}, {3000, 900}};
  UIFsetTextHeight(PANE, 50);
  UIFdrawText(PANE, {1000, 1000}, "MMMM", 0, UIF_JUSTIFY_LEFT, 0);
  EXPECT_EQ(inkIn(line), 0) << "five pixels high";
  UIFsetTextHeight(PANE, 200);
  UIFdrawText(PANE, {1000, 1000}, "Stroke", 0, UIF_JUSTIFY_LEFT, 0);
  EXPECT_GT(inkIn(line), 0);

  ASSERT_EQ(UIFsetFont(PANE, UIF_SMALL_FONT), UIF_OK);
  EXPECT_EQ(UIFsetFont(PANE, 77), UIF_NOT_FOUND);
  // The indices 2 and 4 are the first and last letter, both included. At 80 units each, the three
  // letters reach from 1160 to 1400.
  UIFdrawTextByIndex(PANE, {1000, 2000}, "MMMMMM", 0, UIF_JUSTIFY_LEFT, 0, 2, 4);
  const UIFrect_t part = uif::uifTextExtents(PANE, "MMMMMM", {1000, 2000}, 2, 4).box;
  user.keepPicture("text", pane());
  EXPECT_NEAR(part.topL.x, 1160, 10);
  EXPECT_NEAR(part.botR.x, 1400, 10);
  EXPECT_GT(inkIn(part), 0);
  // A search 300 wider on both sides finds no more ink, so the other letters were not drawn.
  EXPECT_EQ(inkIn(part), inkIn({{part.topL.x - 300, part.topL.y}, {part.botR.x + 300, part.botR.y}}));

  const uif::text_extents_t extents = uif::uifTextExtents("ab\n\nabcd\n", {1000, 3000});
  // The line break at the end opens a fourth, empty line. It sets the bottom of the whole box,
  // while the third and longest line sets the right side.
  ASSERT_EQ(extents.lines.size(), 4u);
  EXPECT_EQ(extents.lines[1].topL.x, extents.lines[1].botR.x);
  EXPECT_NEAR(extents.lines[2].topL.y,
              dspBxText("X").box.ur.y + extents.lines[0].topL.y - extents.lines[1].topL.y, 10);
  EXPECT_LT(extents.lines[1].topL.y, extents.lines[0].topL.y - 100);
  EXPECT_EQ(extents.box.botR, (point_t{extents.lines[2].botR.x, extents.lines[3].botR.y}));
}

TEST_F(Drawing, AGridIsShownAndTakenAway) {
  EXPECT_EQ(UIFshowWindowGrid(PANE, 7, INK), UIF_GRID_NOT_FOUND);
  // Points 500 apart, shifted by 100 in x: 1100 is on the grid and 1000 is not.
  UIFsetGrid(7, 500, 500, {100, 0});
  UIFshowWindowGrid(PANE, 7, INK);
  user.settle();
  EXPECT_TRUE(inked({1100, 1500}));
  EXPECT_FALSE(inked({1000, 1500}));
  // Defining the grid again moves the one on show, without another call for the window.
  UIFsetGrid(7, 500, 500, {0, 0});
  user.settle();
  EXPECT_TRUE(inked({1000, 1500}));
  EXPECT_FALSE(inked({1100, 1500}));
  UIFshowWindowGrid(PANE, UIF_NONE, INK);
  user.settle();
  EXPECT_FALSE(inked({1000, 1500}));
}

TEST_F(Drawing, TheJustificationAloneMovesMeasuredText) {
  UIFsetFont(PANE, UIF_SMALL_FONT);
  ASSERT_EQ(uif::uifSetTextJustification(PANE, UIF_JUSTIFY_RIGHT), UIF_OK);
  // Nothing has been drawn; the measured text ends at the given point instead of starting there.
  EXPECT_NEAR(uif::uifTextExtents(PANE, "MMMM", {1000, 2000}, 0, -1).box.botR.x, 1000, 10);
}

TEST_F(Drawing, TheColourMapInUseReachesTheNextWindow) {
  const scratch_directory_t folder;
  folder.write("map", "2 1 2 3\n");
  // A copy, to compare with after the map has come into use.
  const screen::colour_table_t before = screen::colourTable();
  EXPECT_EQ(UIFloadColourMap(4, folder.file("none")), UIF_NOT_FOUND);
  ASSERT_EQ(UIFloadColourMap(4, folder.file("map")), UIF_OK);
  UIFuseColourMap(4);
  // Opens the next window, which is where the map takes effect. INK is 2, the number the line in
  // the file begins with.
  UIFdisplayCopyright(true);
  EXPECT_NE(screen::colourTable()[INK], before[INK]);
  EXPECT_EQ(UIFdeleteColourMap(4), UIF_OK);
  EXPECT_EQ(UIFdeleteColourMap(4), UIF_NOT_FOUND);
}

TEST_F(Drawing, RegionsKnowTheirRectangles) {
  UIFregion_t region = 0;
  UIFcreateRegion(region);
  UIFaddRectToRegion(region, {{10, 20}, {30, 0}});
  UIFaddRectToRegion(region, {{50, 60}, {70, 40}});
  UIFrect_t box;
  UIFgetRegionsBBox(region, box);
  EXPECT_EQ(box, (UIFrect_t{{10, 60}, {70, 0}}));
  // A corner of the first rectangle belongs to the region. The point 40 30 lies in the common box
  // but in the gap between the two.
  EXPECT_TRUE(UIFisPointInRegion({30, 20}, region));
  EXPECT_FALSE(UIFisPointInRegion({40, 30}, region));
  // It meets the second rectangle in the single point 50 40; one unit lower, they no longer touch.
  EXPECT_TRUE(UIFisRectInRegion({{35, 40}, {50, 30}}, region)) << "touching counts";
  EXPECT_FALSE(UIFisRectInRegion({{35, 39}, {50, 30}}, region));
  EXPECT_EQ(UIFdestroyRegion(region), UIF_OK);
  EXPECT_EQ(UIFdestroyRegion(region), UIF_INVALID_REGION);
}

}  // namespace
}  // namespace kavit
