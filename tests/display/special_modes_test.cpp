// What the editor's own pictures never use: other devices, plotting, loaded fonts, the private pools.
#include <cstring>

#include "device/drawing/bitmaps.h"
#include "display/state/package.h"
#include "display/state/pool.h"
#include "runtime/failures/failure.h"
#include "support/look_for.h"

#include "display_fixture.h"

namespace kavit::display {
namespace {

using SpecialModes = display_test_t;

TEST_F(SpecialModes, OnePlaneDrawsTheOverlayThinAndHollow) {
  package().settings.onePlane = true;
  dspPattern(3);
  // The repeated change to FG sends nothing. Going back to BG restores pattern 3, which was set
  // before the overlay was entered.
  EXPECT_EQ(sentBy([] { dspMode(DSP_FG), dspMode(DSP_FG), dspMode(DSP_BG); }),
            "change mode to FG\nset fill pattern to transparent\nswitch real widths off\n"
            "change mode to BG\n\nset fill pattern to 3\n\nswitch real widths on\n");
}

TEST_F(SpecialModes, WithoutDeviceCoordinatesOrdersKeepTheir32BitsUntilTheEnd) {
  dspBegin();
  dspNDC(false);
  dspSW({0, 0}, {1000000, 1000000});
  order_stream_t sent;
  vsetWriteHook([&](order_bytes_t orders) { appendOrders(sent, orders); });
  // The corners exceed 16 bits and stick out of the window on two sides, so the result shows both
  // that they are cut and that they are not shortened to 16 bits.
  dspRfill({-5, 70000}, {900000, 2000000});
  dspFlush();
  vsetWriteHook({});
  EXPECT_EQ(inWords(sent), "filled rectangle drawn with corners ll = 0,70000 ur = 900000,1000000\n");

  dspEnd();
  dsp90Clear();
  dspRfill({10, 10}, {14, 14});
  EXPECT_EQ(colourAt(12, 12), 1);
  // Five by five pixels: after dspEnd a unit is one pixel again, and the window of a million is no
  // longer in force.
  EXPECT_EQ(pixelsOf(1), 25);
}

TEST_F(SpecialModes, InPerformModeARubberBandIsPlainThinDrawing) {
  define(1, [] { dspPoint({5, 5}); });
  dsp90Perform(true);
  // Segment 1 is requested twice but its point appears once, after 7,7. The request inside the
  // moving figure is dropped, as are the width and the pattern.
  EXPECT_EQ(sentBy([] {
              dyn_line_t lines[1];
              dspDynInit(), dspDynMovStart();
              dspWidth(9), dspPattern(DSP_TRANSPARENT), dspISeg(1), dspPoint({7, 7});
              dspDynMovEnd(), dspDynLines(lines, true), dspDynBegin({}, {}, false, true);
              dspISeg(1);
            }),
            "point drawn at 7,7\npoint drawn at 5,5\n");
}

TEST_F(SpecialModes, TrackedLinesKeepOnlyStepsWithAnEndInTheWindow) {
  dspSetExpanderSwitches({.trackLines = true});
  // The middle step runs from -9 to 500 and crosses the window, but with both ends outside it
  // shrinks to a move. The other two are kept at full length, not cut at the edge.
  EXPECT_EQ(ordersOf([] {
              dspMove({5, 5}), dspDraw({-9, 5}), dspDraw({500, 6}), dspDraw({6, 6});
            }),
            "move to 5,5\nline drawn to -9,5\nmove to 500,6\nline drawn to 6,6\n");
}

TEST_F(SpecialModes, ABitmapLiesWhereItWasMeasured) {
  const std::vector<std::string> rows(4, "ff");
  const int bitmap = vddDefineBitmap(8, 4, 2, 1, rows);
  dspInsertBitmap(bitmap, {100, 100}, 0);
  const box_t box = dspBxBitmap(bitmap, {100, 100});
  EXPECT_EQ(pixelsOf(1), 32);
  dspColor(2);
  dspRfill(box.ll, box.ur);
  // The fill covers the measured box, so no pixel of colour 1 may remain. The limit of 9 by 5
  // allows for corners that are both included.
  EXPECT_EQ(pixelsOf(1), 0);
  EXPECT_LE(pixelsOf(2), 9 * 5);
}

TEST_F(SpecialModes, AFontLoadedWithTheMeasuresOfAnotherDrawsAlike) {
  dpxFont record;
  dspInqFont(STDFONT, record);
  dspLFont(9, record);
  dspSChar(9, 'L'), dspMove({0, 94}), dspDraw({0, 0}), dspDraw({70, 0}), dspEChar();
  dspSetBar('$', '$');
  const auto textIn = [&](font_id font) {
    // Using the height from the record draws the strokes at the size they were defined, which the
    // pixel count for three letters of 94 + 70 relies on.
    dspSetText(font, record.height, 0, DSP_CENTRED, false, DSP_SOFTWARE_TEXT);
    return sentBy([] { dspStr({200, 200}, "L$L$\nL"); });
  };
  EXPECT_EQ(textIn(9), textIn(STDFONT));
  EXPECT_GT(pixelsOf(1), 3 * (94 + 70));
  EXPECT_EQ(logOf([&] { dspLFont(HARDFONT, record); }),
            "DPX: Warning - cannot call dspSLFont on STDFONT or HARDFONT (deftext/dspLFont)\n");
}

TEST_F(SpecialModes, APoolJoinsFreeBlocksMovesContentsAndRefusesStrangers) {
  private_pool_t& pool = dspPool();
  void* const first = pool.allocate(20);
  void* const second = pool.allocate(20);
  void* text = std::strcpy(static_cast<char*>(pool.allocate(5)), "kept");
  pool.release(second);
  pool.release(first);
  // Getting the first address back for 80 bytes shows that the two released neighbours became one
  // block.
  EXPECT_EQ(pool.allocate(80), first);
  text = pool.reallocate(text, 200000);
  EXPECT_STREQ(static_cast<char*>(text), "kept");
  EXPECT_EQ(pool.allocate(0), pool.allocate(0));
  const std::string dump = logOf([&] { pool.dump(VIEW_STDOUT); });
  // The total is 80 + 200000, so the block that held the text before it moved is free again.
  // Requests for nothing share one address and are counted apart.
  EXPECT_TRUE(dump.ends_with("Total used 200080 total free 455104 dummyzeroes 2\n\r")) << dump;

  pool.release(text);
  // The second release of the same block must both log and throw, so the throw is caught inside
  // the captured call.
  EXPECT_TRUE(begins(logOf([&] { EXPECT_THROW(pool.release(text), failure_t); }),
                     "DPX: Assertion dspbotched -- p (dspmalloc/dspbotch)\n"));
}

}  // namespace
}  // namespace kavit::display
