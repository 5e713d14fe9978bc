#include "support/look_for.h"

#include "display_fixture.h"

namespace kavit {
namespace {

using Viewports = display_test_t;

TEST(Package, CallsBeforeItsStartAreHarmless) {
  dspErrLog(false);
  dspText("early");
  dspFlushAndSync();
  EXPECT_EQ(dspBxText("ab").box, (box_t{{0, -4}, {17, 9}}));
  dspCloseVp(VIEW_STDOUT);
  dspQuitPackage();
}

TEST_F(Viewports, EndRestoresWhatDiffersAndNothingElse) {
  dspBegin();
  dspErase(true), dspSType(DSP_ROUND), dspWidth(10), dspColor(5), dspPattern(DSP_SOLID);
  EXPECT_EQ(sentBy(dspEnd),
            "set colour to 1\nset line width to 0\nset spot type to square\nswitch drawing on\n");
  EXPECT_EQ(sentBy([] { dspColor(1), dspWidth(0); }), "");
  EXPECT_EQ(logOf(dspEnd), "DPX: Too many dspEnds (control/dspEnd)\n");
  EXPECT_EQ(logOf([] { dspColor(-1); }), "DPX: Warning - bad colour -1 (setatts/dspColor)\n");
  EXPECT_EQ(logOf([] { dspErrLog(false), dspEnd(); }), "");
}

TEST_F(Viewports, EndReturnsToTheViewportOfItsBeginWithThatOnesTransformation) {
  const view_id other = openView("other");
  dspOffset({100, 100});
  dspSelVp(view);
  dspBegin();
  dspSelVp(other);
  dspColor(3);
  dspRfill({0, 0}, {9, 9});
  dspEnd();
  EXPECT_EQ(dspInqVp(), view);
  dspRfill({0, 0}, {9, 9});
  EXPECT_EQ(colourAt(5, 5), 1);
  dspSelVp(other);
  EXPECT_EQ(colourAt(105, 105), 3);
}

TEST_F(Viewports, NothingLeadsBackIntoAClosedOne) {
  dspBegin();
  const view_id other = openView("other");
  vclose(view);
  EXPECT_EQ(logOf(dspEnd), "DPX: Too many dspEnds (control/dspEnd)\n");
  EXPECT_EQ(dspInqVp(), other);
  vclose(other);
  EXPECT_EQ(dspInqVp(), NO_VIEW);
}

TEST_F(Viewports, AddedOnesAreDrawnInEachWithItsOwnWindow) {
  const view_id zoomed = openView("zoomed");
  dspSW({1000, 1000}, {1199, 1199});
  const view_id wide = openView("wide");
  dspSW({0, 0}, {39999, 39999});
  dspSelVp(view);
  dspAddVp(zoomed);
  dspAddVp(wide);
  dspSetText(STDFONT, 57, 0, DSP_LEFT, false, DSP_SOFTWARE_TEXT);  // makes the font in a new height
  dspRfill({0, 0}, {1100, 1100});
  for (const auto& [shown, lastPixel] : {std::pair(zoomed, 200), std::pair(wide, 11), std::pair(view, -1)}) {
    dspSelVp(shown);
    EXPECT_EQ(pixelsOf(1), (lastPixel + 1) * (lastPixel + 1));
  }
}

TEST_F(Viewports, SwitchesWithNothingBetweenThemDoNotReachTheDevice) {
  const view_id other = openView("other");
  EXPECT_EQ(sentBy([&] { dspSelVp(view), dspSelVp(other), dspSelVp(view); }), "");
  dspSelVp(other), dspSelVp(view), dspPoint({1, 1});
  EXPECT_EQ(sentBy([] { dspPoint({2, 2}); }), "point drawn at 2,2\n");
}

TEST_F(Viewports, AFilledShapeReachesTheDeviceInOnePiece) {
  int writes = 0;
  vsetWriteHook([&](order_bytes_t) { ++writes; });
  dspSFill({0, 0});
  for (int i = 0; i < 1000; ++i) dspDraw({i % 2 * 50 + 100, i * 3 / 10});
  dspFlush();
  dspDraw({0, 300});
  dspEFill();
  EXPECT_EQ(colourAt(50, 150), 1);
  EXPECT_EQ(writes, 1);
  vsetWriteHook({});
}

TEST_F(Viewports, AWindowChoosesItsDeviceCoordinates) {
  dspSTH(20, true);
  EXPECT_EQ(sentBy([] {
              dspSW({100000, 50000}, {-8, 0});
            }),
            "Window ndc offset is -8,0 and shift is 3\nrangecheck is 0\n"
            "normalise device coordinates with offset = -8,0 and shift = 3\n"
            "set window to ll = -8,0 ur = 100000,50000\n"
            "set declutter height to 1000, decluttered representation to enclosing box\n");
  dspLimits({0, 0}, {60000, 60000});
  EXPECT_EQ(dspInqWin(), (box_t{{0, 0}, {60000, 50000}}));
  EXPECT_EQ(dspVisp({{59000, 0}, {61000, 5}}), -1);
  dspSW({7, 7}, {7, 7});
  EXPECT_EQ(dspInqWin(), (box_t{{7, 7}, {8, 8}}));
  EXPECT_TRUE(holds(sentBy([] {
                      dspLimits(WHOLE_RANGE.ll, WHOLE_RANGE.ur), dspLLDWin({100, 100}, {200, 300});
                    }),
                    "low level dynamics window is (50, 0) (250,400)\nkill all chunks \n"));
}

TEST_F(Viewports, SetWinWidensToWholeUnitsAPixel) {
  point_t ll{0, 0}, ur{100000, 50000};
  dspSetWin(ll, ur);
  EXPECT_EQ((box_t{ll, ur}), (box_t{{-1200, -26200}, {101199, 76199}}));

  openView("slim", 1000, 100);
  ll = WHOLE_RANGE.ll, ur = WHOLE_RANGE.ur;
  dspSetWin(ll, ur);
  EXPECT_TRUE(pointInBox(WHOLE_RANGE.ll, {ll, ur}) && pointInBox(WHOLE_RANGE.ur, {ll, ur})) << ll << ur;
}

TEST_F(Viewports, GridsAreTrimmedToTheWindowAndNeedAStep) {
  EXPECT_EQ(sentBy([] {
              dspRGrid(10, 10, {3, 3}, {-1000, 20}, {1000, 50});
            }),
            "Grid drawn from 3,13 to 399,50 with steps 10 10\nGrid origin is 3, 13\n");
  EXPECT_EQ(sentBy([] { dspRGrid(0, 10, {3, 3}, {0, 0}, {50, 50}); }), "");
}

TEST_F(Viewports, RegionsAreKeptAndCopied) {
  dspRfill({10, 10}, {19, 19});
  dspSaveRegion(1, {10, 10}, {19, 19});
  dspCopyRegion({10, 10}, {19, 19}, {50, 50});
  dspMoveRegion({10, 10}, {19, 19}, {100, 100});
  dspRestoreRegion(1, {200, 200});
  dspKillRegion(1);
  EXPECT_EQ(colourAt(15, 15), 0);
  for (const int place : {55, 105, 205}) EXPECT_EQ(colourAt(place, place), 1);
}

TEST_F(Viewports, ARubberBandFollowsThePointerAndHandsBackItsLines) {
  ginSetView(view);
  driver.user.move(driver.windowOf(view), {100, SIZE - 1 - 50});
  driver.input();
  dyn_line_t lines[] = {{{10, 10}, {100, 10}, {100, 50}}};
  dspDynInit();
  dspDynMovStart();
  dspRfill({95, 45}, {105, 55});
  dspDynMovEnd();
  dspDynLines(lines, true);
  dspDynBegin({100, 50}, {100, 50}, false, true);
  driver.user.move(driver.windowOf(view), {200, SIZE - 1 - 150});
  driver.input();
  EXPECT_NE(colourAt(150, 10), 0);
  EXPECT_NE(colourAt(203, 153), 0);
  EXPECT_EQ(colourAt(103, 53), 0);
  vddEndEcho();
  EXPECT_EQ(lines[0].defpnt, (point_t{200, 10}));
  EXPECT_EQ(lines[0].movpnt, (point_t{200, 150}));
  EXPECT_EQ(pixelsOf(0), SIZE * SIZE);
}

TEST_F(Viewports, APaneIsMovedAndSizedByItsHandles) {
  const view_id pane = driver.open("pane=pane:colours=256:parent=window:ll=(25,25):ur=(75,75)");
  const auto extent = [&] {
    box_t box;
    vgetWindowExtent(pane, EXTENT_OUTER, box.ll, box.ur);
    return box;
  };
  const auto drag = [&](point_t from, point_t to) {
    driver.user.move(driver.windowOf(view), {from.x, SIZE - 1 - from.y});
    driver.input();
    EXPECT_EQ(vpickPaneHandle(from.x, from.y), 0);
    driver.user.move(driver.windowOf(view), {to.x, SIZE - 1 - to.y});
    driver.input();
  };
  const auto [ll, ur] = extent();
  ginSetView(view);
  EXPECT_EQ(vpickPaneHandle(0, 0), -1);
  ASSERT_EQ(vstartPaneEdit(pane), 0);
  EXPECT_EQ(vpickPaneHandle(ll.x, ll.y + 4), PANE_HANDLE_MISSED);

  drag({ll.x, 150}, {ll.x - 20, 160});
  vdragPaneHandle(ll.x - 20, 160);
  drag({ur.x - 24, ur.y + 6}, {ur.x + 6, ur.y - 34});
  vdragPaneHandle(ur.x + 6, ur.y - 34);
  drag({ll.x - 16, 190}, {ll.x - 46, 230});
  EXPECT_EQ(vendPaneEdit(ll.x - 46, 230), 0);
  EXPECT_EQ(extent(), (box_t{{ll.x - 50, ll.y + 10}, {ur.x + 10, ur.y - 30}}));
  EXPECT_EQ(vcancelPaneEdit(), -1);
}

}  // namespace
}  // namespace kavit
