// What drawing does for the streams of open viewports: chunks, world units, fonts and colours.
#include <gtest/gtest.h>

#include "device/drawing/chunk_store.h"
#include "device/drawing/fonts.h"
#include "device/drawing/palette.h"
#include "device/drawing/regions.h"
#include "device/drawing/world_units.h"
#include "support/order_sheet.h"
#include "support/scratch_directory.h"
#include "support/test_driver.h"

using namespace kavit;

namespace {

using L = order_list_t;

// A window of 200 x 100 pixels that shows the world from (1000, 2000), ten units a pixel.
struct DrawingInAWindow : testing::Test {
  static constexpr point_t ORIGIN{1000, 2000};
  // The upper corner belongs to the window: 200 pixels of ten units from 1000 on end at 2999, and
  // 100 pixels from 2000 on also at 2999.
  static constexpr box_t WINDOW{ORIGIN, {2999, 2999}};

  test_driver_t driver;
  const view_id view = driver.openWindow("board", 200, 100);

  DrawingInAWindow() {
    write(L().ndc(LLDNDCOP, ORIGIN, 0).box(LLDWINOP, WINDOW).ndc(NDCOP, ORIGIN, 0).set(RANGECHECKOP, 1));
    show(WINDOW);
  }
  void write(const L& orders) { vwrite(view, orders.bytes, false, true, true, WRITE_LEVEL_FLUSH); }
  void show(const box_t& window) { write(L().ndc(WINNDCOP, window.ll, 0).box(WINDOWOP, window)); }
  // A band of the colour, 100 pixels by 10.
  void record(int32_t id, int colour) {
    L orders;
    // The bounds are in world units, while the fill below counts from ORIGIN: (100, 100) there is
    // (1100, 2100) here. 1000 by 100 units make 100 by 10 pixels, so 1000 in all. The chunk stays
    // open from one write to the next until ECHUNKOP.
    orders.entry(SCHUNKOP).operand(id).operand(box_t{{1100, 2100}, {2099, 2199}});
    write(orders.set(COLOUROP, colour));
    write(L().at(RFILLOP, {{100, 100}, {1099, 199}}).set(ECHUNKOP));
  }
  int pixelsOfChunk(int32_t id, int colour) {
    // Floods the view first, so that nothing of an earlier picture is counted.
    write(L().set(COLOUROP, 63).set(FLOODOP));
    vchunkBeginOutput(view);
    vchunkDisplay(id, {0, 0}, {1999, 999}, true);
    vchunkEndOutput();
    const screen::colour_t* const pixels = driver.surfaceOf(view).row(0);
    // Counts 200 * 100 pixels from the start of row 0, which takes the rows to lie one after the
    // other without gaps.
    return int(std::count(pixels, pixels + 200 * 100, colour));
  }
};

TEST_F(DrawingInAWindow, ChunksAreKeptByModelAndId) {
  record(5, 2);
  record(2053, 3);
  // Recording an id again replaces the chunk: its old colour 2 is gone. The id 2053 is 5 + 2048,
  // and the two must not be mixed up.
  record(5, 4);
  EXPECT_EQ(pixelsOfChunk(5, 2), 0);
  EXPECT_EQ(pixelsOfChunk(2053, 3), 1000);
  vchunkKill(2053);
  EXPECT_EQ(pixelsOfChunk(2053, 3), 0);

  vchunkSelectModel(1);
  EXPECT_EQ(pixelsOfChunk(5, 4), 0);
  // Empties model 1 only, so chunk 5 of model 0 is still there afterwards.
  vchunkKillAll();
  vchunkSelectModel(0);
  EXPECT_EQ(pixelsOfChunk(5, 4), 1000);
}

TEST_F(DrawingInAWindow, AChunkFollowsTheZoom) {
  record(1, 2);
  show({{1500, 2000}, {2499, 2499}});
  // The window now has five units a pixel. Of the band, x from 1500 to 2099 is visible, 600 units
  // or 120 pixels, and its 100 units of height make 20.
  EXPECT_EQ(pixelsOfChunk(1, 2), 120 * 20);
}

TEST_F(DrawingInAWindow, AChunkIsRecordedOnceAndDrawnAroundAPane) {
  const view_id pane = driver.open("over=pane:parent=board:ll=(20,0):ur=(30,100):border=-1:colours=256");
  ASSERT_NE(pane, NO_VIEW);
  write(L().set(RASTEROP, 2));  // twice over would leave nothing
  record(1, 2);
  // The band is ten rows high and runs on beyond both sides of the pane, so each column of the
  // pane hides ten of its pixels.
  EXPECT_EQ(pixelsOfChunk(1, 2), 1000 - 10 * vfindViewport(pane)->state.windowBox.width);
}

TEST_F(DrawingInAWindow, KnowsPixelsInWorldUnits) {
  point_t point{1234, 2567}, pixel;
  EXPECT_TRUE(vWorldToDevice(view, point, pixel));
  // 234 units are 23 whole pixels from the left. 567 units are 56 rows up from the bottom, and 99
  // - 56 = 43 counts from the top.
  EXPECT_EQ(pixel, (point_t{23, 43}));
  EXPECT_TRUE(vRoundToPixelOffset(view, point, 2));
  // Rounded down to the pixel at (1230, 2560), then moved by two pixels of ten units.
  EXPECT_EQ(point, (point_t{1250, 2580}));
  EXPECT_FALSE(vRoundToPixel(VIEW_STDOUT, point));

  coord_t height = 0;
  vWorldHeightOfPixels(view, height, -3);
  EXPECT_EQ(height, 30);
  text_extent_t extent;
  vTextExtent(view, 0, "abc", extent);
  EXPECT_EQ(std::tuple(extent.width, extent.height, extent.descent), std::tuple(240, 120, 30));

  box_t exposed, window;
  int shift;
  EXPECT_TRUE(vpanView(panUp, view, exposed, window, shift));
  // A pan goes half a window, here 500 units. The exposed strip starts at 2999, the last row of
  // the old window.
  EXPECT_EQ(window, (box_t{{1000, 2500}, {2999, 3499}}));
  EXPECT_EQ(exposed, (box_t{{1000, 2999}, {2999, 3499}}));
}

TEST_F(DrawingInAWindow, HasRoomFor256Fonts) {
  int handle = -1, width, ascent, descent;
  // Stops at the first refusal, which leaves `handle` at the last font that was loaded.
  for (int i = 0; i < 300 && vddLoadFont("any", handle) == 0;) ++i;
  EXPECT_EQ(handle, 255);
  EXPECT_EQ(vddQueryFontExtent(255, width, ascent, descent), 0);
  EXPECT_EQ(vddQueryFontExtent(256, width, ascent, descent), -1);
}

TEST_F(DrawingInAWindow, ReadsColourMaps) {
  EXPECT_EQ(screen::colourTable()[0], (screen::rgb_t{1, 0, 0}));
  const scratch_directory_t directory;
  int map;
  // A word for a number, an index that is too high and a missing component each make the whole
  // file fail.
  for (const char* faulty : {"7 10 word\n", "128 0 0 0\n", "7 1 2\n"}) {
    directory.write("map", faulty);
    EXPECT_EQ(vloadColourMap(directory.file("map"), map), -1) << faulty;
  }
  EXPECT_EQ(vloadColourMap(directory.file("missing"), map), -1);

  directory.write("map", "5 9 9 9\n5 257\t2 3\n");
  ASSERT_EQ(vloadColourMap(directory.file("map"), map), 0);
  vinstallColourMapOn(vfindViewport(view)->state, map);
  // The later line for index 5 wins, a tab separates as well as a space, and 257 is cut to eight
  // bits, which gives 1.
  EXPECT_EQ(screen::colourTable()[5], (screen::rgb_t{1, 2, 3}));
}

}  // namespace
