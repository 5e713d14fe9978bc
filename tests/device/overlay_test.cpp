// What follows the pointer over the picture and must leave no trace: rubber band, cross-hair and read-out.
#include "support/screenshot.h"

#include "window_fixture.h"

using namespace kavit;

namespace {

using L = order_list_t;
// A bit set on top of the colour beneath, so the overlay over colour 3 reads as 67.
constexpr int OVERLAY = 64;

struct Overlay : window_fixture_t {
  screen::surface_t before;
  dyn_line_t lines[1];

  // Rows 0 to 199 get colour 3 and the rest stays 0, which lets the overlay be tested over both.
  // Colour 7 is left set for later fills. The reference picture has to be taken after this.
  Overlay() {
    write(view, L().set(COLOUROP, 3).at(RFILLOP, {{0, 0}, {399, 199}}).set(COLOUROP, 7));
    before = picture();
    vddSetAppHooks([] { return "fld"; }, [] { return "flu"; });
  }
  // In window coordinates.
  bool marked(int x, int y) const { return picture().at(x, 299 - y) & OVERLAY; }
  std::string moveTo(int x, int y) {
    user.move(window, {x, 299 - y});
    return input();
  }
  // A line from (10, 10) across and then up to the pointer, and a square at the pointer.
  void startEcho(bool snaps = false) {
    constexpr point_t HANDLE{50, 50};
    // The pointer is put on the handle first, so that the square and the line start out where the
    // pointer is.
    moveTo(HANDLE.x, HANDLE.y);
    write(view, L().set(DYNINITOP));
    vwrite(view, L().at(RFILLOP, {HANDLE, {59, 59}}).bytes, true, true, true, 0);
    L orders;
    orders.entry(DYNLINESOP).operand(1).operand(1);
    orders.at(DYNFIXOP, {{10, 10}}).at(DYNDEFOP, {{50, 10}}).at(DYNMOVOP, {HANDLE});
    orders.entry(DYNORTHRELOP).operand(int16_t(1)).operand(int16_t(0));
    orders.entry(DYNBEGINOP).points({HANDLE, HANDLE, HANDLE, HANDLE}).operand(int(snaps)).operand(1);
    // The place for the result is given before the order that begins the echo. The end points are
    // found there once it is over.
    vddSetEchoResult(lines);
    write(view, orders);
  }
};

TEST_F(Overlay, ARubberBandFollowsThePointerAndLeavesNoTrace) {
  vsetCrossHair(view, true);
  startEcho();
  EXPECT_TRUE(marked(30, 10) && marked(55, 55));

  // A letter typed during the echo is swallowed: it shows neither after this move nor before the
  // press below.
  user.type("a");
  EXPECT_EQ(moveTo(120, 230), "");
  keepPicture("rubber_band", picture());
  // The cross-hair sets the same bit and would spoil the count of the rubber band's pixels.
  vsetCrossHair(view, false);
  EXPECT_TRUE(marked(100, 10) && marked(120, 100) && marked(129, 239));
  EXPECT_FALSE(marked(50, 30) || marked(55, 55));
  // The line covers 111 pixels across and 220 more upwards, and shares its last one with the
  // square of 100, which makes 430.
  EXPECT_EQ(count(OVERLAY) + count(OVERLAY + 3), 110 + 220 + 100);

  user.press();
  EXPECT_EQ(input(), "<t 120,230><fl>");
  EXPECT_FALSE(vechoActive());
  EXPECT_TRUE(picture() == before);
  EXPECT_EQ(lines[0].defpnt, (point_t{120, 10}));
  EXPECT_EQ(lines[0].movpnt, (point_t{120, 230}));

  // No colour is given, so this shows that the echo left the stream's own colour 7 in place.
  write(view, L().at(RFILLOP, {{0, 0}, {9, 9}}));
  EXPECT_EQ(picture().at(0, 299), 7);
}

TEST_F(Overlay, ARubberBandSnapsAndGoesUnderPanes) {
  openPane("pane", "ll=(20,0):ur=(25,100)");
  ginSGStep({25, 25});
  startEcho(true);
  // On a grid of 25 the pointer counts as (150, 100), which puts the square at 150 to 159 and 100
  // to 109. The pane hides the line from x = 80 on.
  moveTo(140, 95);
  EXPECT_TRUE(marked(79, 10) && marked(150, 50) && marked(155, 105));
  EXPECT_FALSE(marked(80, 10));

  // While motion is blocked neither the move nor the call to end the echo changes the picture. The
  // key after the block reports the new position.
  vddSetMotionBlock(true);
  moveTo(300, 200);
  vddEndEcho();
  EXPECT_TRUE(marked(155, 105));
  vddSetMotionBlock(false);
  user.tap(screen::KEY_F1);
  EXPECT_EQ(input(), "<t 300,200><k1>");
  EXPECT_TRUE(picture() == before);
}

TEST_F(Overlay, NoRubberBandStartsWhenTheUserIsAhead) {
  // The poll callback reports that input is waiting, and the echo is then given up before it draws
  // anything.
  vpSetPollCallback([] { return true; });
  startEcho();
  EXPECT_FALSE(vechoActive());
  EXPECT_TRUE(picture() == before);
}

TEST_F(Overlay, TheCrossHairSparesPanesAndSurvivesDrawing) {
  openPane("pane", "ll=(75,0):ur=(100,100)");
  EXPECT_EQ(vsetCrossHair(view, true), 0);
  moveTo(30, 40);
  EXPECT_TRUE(marked(299, 40) && marked(30, 299));
  EXPECT_FALSE(marked(300, 40) || marked(200, 149));

  write(view, L().set(COLOUROP, 3).at(RFILLOP, {{0, 0}, {99, 99}}));
  EXPECT_TRUE(marked(50, 40));
  moveTo(350, 40);  // into the pane
  // The fill above had the colour already there, so the first picture still serves. Over a pane no
  // part of the cross-hair remains, not even outside it.
  EXPECT_TRUE(picture() == before);
}

TEST_F(Overlay, TheReadOutShowsTheSnappedPointerAndPutsThePictureBack) {
  write(view, L().at(RFILLOP, {{0, 250}, {399, 299}}));
  // The strip along the top changes the picture, so the reference is taken again.
  before = picture();
  ginSGStep({10, 10});
  ginSetReadout(true, 0, 0, 0.5, 1, true);
  moveTo(100, 100);
  const screen::surface_t atHundred = picture();
  keepPicture("read_out", atHundred);
  moveTo(103, 98);
  // On the grid of 10, (103, 98) is still (100, 100), so the read-out must not change by a single
  // pixel.
  EXPECT_TRUE(picture() == atHundred);
  moveTo(110, 100);
  EXPECT_FALSE(picture() == atHundred);

  ginSetReadout(false, 0, 0, 1, 0, true);
  EXPECT_TRUE(picture() == before);
}

}  // namespace
