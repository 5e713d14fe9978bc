/*
 * Compares pictures made in different ways that must look alike: clipped against whole, from
 * chunks against through the stages, panned against redrawn. Drawings are made into surfaces in
 * memory and either compared with a tolerance of a few pixels, since rounding shifts edges, or
 * judged by the number of pixels of a colour. The shapes in one table serve both the random
 * clipping rounds and a sheet that is kept to be looked at. Random numbers come from a seed, and a
 * failing clipping round reports its values and keeps both pictures.
 */
#include <cmath>
#include <random>

#include "support/test_seed.h"

#include "display_fixture.h"

namespace kavit {
namespace {

using Pictures = display_test_t;

// Pixels of either picture whose colour the other has nowhere within `reach`.
int strayPixels(const screen::surface_t& one, const screen::surface_t& other, int reach) {
  // Looks through a square of 2 * reach + 1 pixels a side for the colour.
  const auto isNear = [&](const screen::surface_t& picture, int x, int y, screen::colour_t colour) {
    for (int row = y - reach; row <= y + reach; ++row)
      if (std::count(picture.row(row) + x - reach, picture.row(row) + x + reach + 1, colour) != 0)
        return true;
    return false;
  };
  int strays = 0;
  // The margin of the reach is left out so that the search never leaves the surface. Where two
  // pixels differ, each colour must be near in the other picture: an edge shifted by one pixel
  // passes, a missing or additional line does not. Both pictures must have the same size.
  for (int y = reach; y < one.height() - reach; ++y)
    for (int x = reach; x < one.width() - reach; ++x)
      if (one.at(x, y) != other.at(x, y))
        strays += !isNear(one, x, y, other.at(x, y)) || !isNear(other, x, y, one.at(x, y));
  return strays;
}

screen::surface_t middleOf(const screen::surface_t& whole, int size) {
  screen::surface_t middle(size, size);
  // The offset is taken from the width and used for the rows as well, so the whole must be square.
  // For 700 and 100 it is 300.
  const int offset = (whole.width() - size) / 2;
  for (int y = 0; y < size; ++y) std::copy_n(whole.row(y + offset) + offset, size, middle.row(y));
  return middle;
}

// Shapes about the origin, within a radius of 1.5 times their size.
const std::function<void(int size)> SHAPES[] = {
    [](int s) {
      // Two corners, one square and one slanted, to show how the pieces of a line are joined.
      dspMove({-s, 0}), dspDraw({s, 0}), dspDraw({s, s / 2}), dspDraw({0, s});
    },
    [](int s) {
      dspMove({0, 0}), dspCircle(s);
    },
    [](int s) {
      dspCfill({0, 0}, s);
    },
    [](int s) {
      // Anticlockwise from the right to the bottom is three quarters of a circle; the next shape
      // takes the remaining quarter between the same ends.
      dspMove({s, 0}), dspAArc({0, 0}, {0, -s}, DSP_ANTICLOCKWISE);
    },
    [](int s) {
      dspMove({s, 0}), dspAArc({0, 0}, {0, -s}, DSP_CLOCKWISE);
    },
    [](int s) {
      dspRfill({-s, -s / 2}, {s, s / 2});
    },
    [](int s) {
      dspFinger({-s / 2, -s / 2}, {s / 2, s / 2});
    },
    [](int s) {
      dspBullet({-s / 2, -s / 2}, {s, s / 2}, 1);
    },
    [](int s) {
      // The width is still that of the round and would widen the outline of the filled shape.
      dspWidth(0);
      // Three quarters of a circle about the origin, closed by a quarter about the corner s,-s
      // that bends inwards: a disc with a bite taken out.
      dspSFill({s, 0}), dspAArc({0, 0}, {0, -s}, DSP_ANTICLOCKWISE),
          dspAArc({double(s), double(-s)}, {s, 0}, DSP_CLOCKWISE);
      dspEFill();
    },
    [](int s) {
      dspWidth(0);
      // A square with a notch from the right whose tip is at s / 2, so that clipping can cut it
      // into separate pieces.
      dspSFill({-s, -s}), dspDraw({s, -s}), dspDraw({s / 2, 0}), dspDraw({s, s}), dspDraw({-s, s}),
          dspDraw({-s, -s});
      // A second contour before the one dspEFill. The circle is centred on -s / 3 and lies wholly
      // within the first contour.
      dspSFill({-s / 3, 0}), dspCircle(s / 2);
      dspEFill();
    },
};

// The same shape is drawn whole in a large window, and cut in a small one that shows the middle of the first.
TEST_F(Pictures, WhatIsLeftAfterClippingLooksAsItDidBefore) {
  // Half of the small view is 500 units. The large one shows seven times as much on seven times as
  // many pixels, so both have 10 units a pixel and can be compared directly.
  constexpr int unitsAPixel = 10, small = 100, large = 700, half = small * unitsAPixel / 2;
  const view_id whole = openView("whole", large, large);
  dspSW({-7 * half, -7 * half}, {7 * half - 1, 7 * half - 1});
  const view_id cut = openView("cut", small, small);
  dspSW({-half, -half}, {half - 1, half - 1});

  std::mt19937 random(testSeed(1));
  const auto between = [&](int low, int high) { return low + int(random() % unsigned(high - low + 1)); };
  for (int round = 0; round < 600; ++round) {
    // The small view ends at 500, so places up to 1000 and sizes up to 1000 often cross its
    // border. In the large one the farthest part is at about 2500 of 3500, and nothing is cut.
    const point_t place{between(-2 * half, 2 * half), between(-2 * half, 2 * half)};
    // Two rounds of three turn by right angles, the third by any whole degree. As 3 and the ten
    // shapes have no common factor, each shape gets both kinds.
    const int size = between(half / 3, 2 * half), angle = round % 3 ? 90 * between(0, 3) : between(0, 359);
    // Either a line without width or one of 4 to 15 pixels.
    const int width = between(0, 1) * between(40, 150);
    const bool mirrored = between(0, 1), locked = between(0, 1);
    const auto draw = [&] {
      const dsp_state_scope_t scope;
      dspOffset(place);
      dspTurn(angle);
      if (mirrored) dspMirror();
      dspWidth(width);
      SHAPES[round % std::size(SHAPES)](size);
    };
    dspSelVp(whole);
    dspSType(DSP_ROUND);
    // A copy, needed because the small view is drawn before the two are compared.
    const screen::surface_t expected = middleOf(pictureOf(draw), small);
    dspSelVp(cut);
    dspSType(DSP_ROUND);
    // Set just for the small view and taken back below, so the expected picture is drawn without
    // it.
    dspPP(locked);
    const screen::surface_t shown = pictureOf(draw);
    dspPP(false);
    // Rounding moves the tip of a gap between two wide lines by more than it moves their edges.
    if (strayPixels(shown, expected, 3) <= 8) continue;
    ADD_FAILURE() << "round " << round << " at " << place << " size " << size << " angle " << angle
                  << " width " << width;
    // Kept under the number of the round, to be laid side by side.
    keepPicture("cut" + std::to_string(round), shown);
    keepPicture("cut" + std::to_string(round) + "_expected", expected);
  }
}

// Its ends lie on the same unit of the device, or beside each other.
TEST_F(Pictures, AnArcThatIsAllButNothingIsNoCircle) {
  // The view is 10,000,000 units on 400 pixels, 25,000 a pixel, and the radius is 100 pixels. An
  // arc of fewer than 2000 units is thus far below one pixel, and its ends may well round to the
  // same point.
  constexpr coord_t half = 5'000'000, radius = half / 2;
  dspSW({-half, -half}, {half, half});
  std::mt19937 random(testSeed(1));
  for (int round = 0; round < 400; ++round) {
    const double angle = double(random() % 6283) / 1000, length = double(random() % 2000);
    // The length along the arc divided by the radius is the angle in radians.
    const double further = angle + length / radius;
    const point_t centre{coord_t(random() % (2 * half)) - half, coord_t(random() % (2 * half)) - half};
    const auto onCircle = [&](double at) {
      return point_t{coord_t(centre.x + radius * std::cos(at)), coord_t(centre.y + radius * std::sin(at))};
    };
    // Four rounds go through the four combinations of direction and width.
    const bool clockwise = round % 2, wide = round % 4 > 1;
    pictureOf([&] {
      dspWidth(wide ? 100'000 : 0);
      // A clockwise arc starts at the farther end, so that either direction takes the short way.
      dspMove(onCircle(clockwise ? further : angle));
      dspAArc({double(centre.x), double(centre.y)}, onCircle(clockwise ? angle : further),
              clockwise ? DSP_CLOCKWISE : DSP_ANTICLOCKWISE);
    });
    // Taken for a full circle, the arc would draw a ring of radius 100 pixels, of which even a
    // quarter is longer than 100 pixels. The right result is a dot, at most a few pixels across.
    EXPECT_LT(pixelsOf(1), 100) << round << " length " << length << " angle " << angle << " wide " << wide;
  }
}

// The line is far wider than the view, and than a width can be on the device.
TEST_F(Pictures, AViewOfTheEdgeOfAWideLineShowsItsCopper) {
  // The line is 5 mm wide. In the smallest view, 0.02 mm across 400 pixels, that would be 100,000
  // pixels.
  constexpr coord_t MM = 100000, half = 5 * MM / 2;
  const std::function<void()> strokes[] = {
      [] {
        dspMove({-10 * MM, 0}), dspDraw({10 * MM, 0});
      },
      [] {
        // The circle touches the origin with its top, as does the arc below, so the three strokes
        // pass through the origin in the same direction.
        dspMove({0, -20 * MM}), dspCircle(20 * MM);
      },
      [] {
        dspMove({-20 * MM, -20 * MM}), dspAArc({0, -20 * MM}, {20 * MM, -20 * MM}, DSP_CLOCKWISE);
      },
  };
  for (const coord_t reach : {MM, MM / 100})
    for (const int angle : {0, 90, 30})
      for (const auto& stroke : strokes) {
        const double turn = angle * M_PI / 180;
        // The point half a width above the origin, turned with the drawing; at 0 degrees it is
        // 0,half.
        const point_t edge{coord_t(-half * std::sin(turn)), coord_t(half * std::cos(turn))};
        dspSW({edge.x - reach, edge.y - reach}, {edge.x + reach, edge.y + reach});
        dspSType(DSP_ROUND);
        pictureOf([&] {
          const dsp_state_scope_t scope;
          dspTurn(angle);
          dspWidth(2 * half);
          stroke();
        });
        // The edge runs through the middle of the view, so half of its 160,000 pixels are copper.
        // The twentieth allowed, 8000, covers rounding and the slight bend of the circle.
        EXPECT_NEAR(pixelsOf(1), SIZE * SIZE / 2, SIZE * SIZE / 20)
            << "at " << angle << " degrees, in a view of " << 2 * reach;
      }
}

TEST_F(Pictures, ASheetOfShapesStaysInsideItsClipRectangles) {
  constexpr int cell = 110, rows = 7, columns = std::size(SHAPES);
  openView("sheet", columns * cell, rows * cell);
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      const point_t middle{column * cell + cell / 2, (rows - row) * cell - cell / 2};
      // In the first two rows the clip is wide enough for shapes of size 33. In the others shapes
      // of size 38 meet a reach of 34 and are cut.
      const int reach = row < 2 ? 52 : 34;
      const point_t ll{middle.x - reach, middle.y - reach}, ur{middle.x + reach, middle.y + reach};
      dspSetClip(ll, ur);
      dspColor(49);
      dspRfill(ll, ur);
      // Lasts for one cell, so the offset and the turn do not add up from cell to cell.
      const dsp_state_scope_t scope;
      dspColor(colidx_t(1 + row));
      // Row 3 is shifted to the right, row 5 upwards and row 4 to the lower left, which lets
      // different sides do the cutting.
      dspOffset({middle.x + (row == 3) * 25 - (row == 4) * 25, middle.y + (row == 5) * 25 - (row == 4) * 25});
      dspTurn(row % 2 * 30);
      dspSType(row == 6 ? DSP_SQUARE : DSP_ROUND);
      dspWidth(row % 3 == 2 ? 0 : 9);
      SHAPES[column](row < 2 ? 33 : 38);
    }
  }
  // Kept before the checks, so that the sheet is there to look at when one of them fails.
  keepPicture("shapes", picture());
  for (int row = 2; row < rows; ++row) {
    EXPECT_GT(pixelsOf(1 + row), 5000);
    // This line of pixels lies two above the top of the clip, which is 34 above the middle, and
    // must have stayed black right across the sheet.
    for (int x = 0; x < columns * cell; ++x) ASSERT_EQ(colourAt(x, (rows - row) * cell - cell / 2 + 36), 0);
  }
}

TEST_F(Pictures, EveryCharacterOfTheStrokeFontHasItsOwnShape) {
  dspSetText(STDFONT, 27, 0, DSP_LEFT, false, DSP_SOFTWARE_TEXT);
  std::vector<screen::surface_t> seen;
  for (char character = 25; character < 127; ++character) {
    // The text starts at 185,190 and the middle part begins at 175, so a character of height 27
    // lies within the 50 pixels that are compared.
    const screen::surface_t shown = middleOf(pictureOf([&] { dspStr({185, 190}, {&character, 1}); }), 50);
    // Compared with each character seen so far. A second one that drew nothing would be found as a
    // double of the blank.
    EXPECT_EQ(std::ranges::count(seen, shown), 0) << int(character);
    seen.push_back(shown);
  }

  // From here on there is nothing to check; the sheet is kept for the eye.
  openView("sheet", 900, 620);
  dspColor(7);
  dspSetText(STDFONT, 36, 0, DSP_LEFT, false, DSP_SOFTWARE_TEXT);
  std::string all;
  // Characters divisible by 26 start a new line, which makes lines of up to 26 characters.
  for (char character = 26; character < 127; ++character)
    all += character % 26 ? std::string{character} : std::string{'\n', character};
  dspStr({20, 620}, all);
  dspSetBar('{', '}');
  dspSetText(STDFONT, 14, 0, DSP_CENTRED, false, DSP_SOFTWARE_TEXT | DSP_FRAMED_TEXT);
  dspStr({450, 340}, "The quick brown fox jumps over the lazy dog.\n{RESET} of U12, 4.7k! ~5% at 25`C");
  for (orien_t angle = 0; angle < 360; angle += 45) {
    dspSetText(STDFONT, 18, angle, DSP_LEFT, false, DSP_SOFTWARE_TEXT);
    // The leading blanks keep the eight directions apart near the point they share.
    dspStr({170, 150}, "  {CS}_IC7");
    dspSetText(STDFONT, 18, angle, DSP_LEFT, true, DSP_SOFTWARE_TEXT);
    dspStr({470, 150}, "  R42b");
  }
  for (const int justification : {DSP_LEFT, DSP_CENTRED, DSP_RIGHT}) {
    dspSetText(HARDFONT, 40, 0, justification, false, DSP_HARDWARE_TEXT | DSP_FRAMED_TEXT);
    dspStr({760, 220 - 60 * justification}, "Hardware text\nin two lines");
  }
  keepPicture("font", picture());
}

// A board of 300 mm as the editor shows it: from chunks where they are fine enough, and else through the
// stages.
class BoardViews : public display_test_t {
 protected:
  static constexpr coord_t MM = 100000;
  static constexpr box_t BOARD{{10 * MM, 20 * MM}, {310 * MM, 320 * MM}};
  // Well inside the board and on no round number, so that rounding has something to do.
  static constexpr point_t SPOT{123 * MM + 4567, 201 * MM + 8901};

  BoardViews() {
    openView("board", 1000, 700);
    define(1, [] {
      dspSBound(BOARD);
      dspSType(DSP_ROUND);
      // Nine sizes from 0.25 to 64 mm, each twice the one before, so that narrow and wide views
      // alike have something of a visible size. The largest still stays within the bounds given
      // above.
      for (coord_t size = MM / 4; size < 100 * MM; size *= 2) {
        dspWidth(size / 8);
        dspMove({SPOT.x - size, SPOT.y - size / 2});
        dspDraw({SPOT.x + size, SPOT.y - size / 2});
        dspDraw({SPOT.x + size / 2, SPOT.y});
        dspCfill({SPOT.x - size, SPOT.y + size / 2}, size / 4);
      }
    });
  }

  static void show(coord_t width, coord_t height) {
    point_t ll{SPOT.x - width / 2, SPOT.y - height / 2}, ur{ll.x + width, ll.y + height};
    dspSetWin(ll, ur);
  }
  static void useChunks(bool on) {
    dspDisplayList(on);
    // Gives the chunks the whole board to cover. The tests pass a box of one unit instead where no
    // chunk is to serve.
    dspLLDWin(BOARD.ll, BOARD.ur);
  }
};

TEST_F(BoardViews, LookTheSameWithAndWithoutChunks) {
  for (const bool snapped : {true, false}) {
    for (const coord_t width : {300 * MM, 45 * MM, 20 * MM, 2 * MM}) {
      SCOPED_TRACE(std::to_string(width / MM) + " mm, snapped " + std::to_string(snapped));
      const auto redraw = [&] {
        // The view is 1000 x 700 pixels, so 0.7 keeps its proportions and 0.65 does not.
        show(width, width * (snapped ? 0.7 : 0.65));
        dsp90Clear();
        dspISeg(1);
      };
      dspBltPans(snapped);
      // The chunk area no longer covers the view, so this picture comes through the stages and is
      // the standard for the one below.
      dspLLDWin({1, 1}, {2, 2});
      dspDisplayList(true);
      const screen::surface_t expected = pictureOf(redraw);
      // Guards against two empty pictures being found equal.
      ASSERT_GT(pixelsOf(1), 5000);

      useChunks(true);
      const screen::surface_t recorded = pictureOf(redraw);
      // Drawing through the stages sends line widths to the device. Their absence shows that the
      // orders came from a chunk, which is expected from 45 mm upwards; narrower views need finer
      // detail.
      const bool fromChunk = sentBy(redraw).find("line width") == std::string::npos;
      EXPECT_EQ(fromChunk, width >= 45 * MM);
      // sentBy has drawn once more, and that second drawing must give the very same pixels as the
      // first.
      EXPECT_TRUE(picture() == recorded);
      EXPECT_LT(strayPixels(recorded, expected, 2), 10);
    }
  }
}

TEST_F(BoardViews, ClearingReachesTheSamePixelsWithChunks) {
  // The odd 123 makes the widths alternate between even and odd, and dspBltPans below is switched
  // with them.
  for (coord_t width = 45 * MM; width < 300 * MM; width += 17 * MM + 123) {
    const auto cleared = [&] {
      dspSW({0, 0}, {999, 699});
      // Fills the view in pixel units before the real window is set. What is black afterwards is
      // therefore what the clearing reached.
      dspRfill({0, 0}, {999, 699});
      show(width, width / 10 * 7);
      dsp90Clear();
      return pixelsOf(0);
    };
    dspBltPans(width % 2 == 0);
    dspDisplayList(true);
    dspLLDWin({1, 1}, {2, 2});
    const int expected = cleared();
    useChunks(true);
    EXPECT_EQ(cleared(), expected) << width;
  }
}

TEST_F(BoardViews, AChunkFollowsItsSegmentAndThoseThatItCalls) {
  const auto blob = [](coord_t dx) { dspCfill({SPOT.x + dx * MM, SPOT.y}, 10 * MM); };
  define(2, [&] { blob(0); });
  // It holds nothing but the call, so a change in what it shows must come from segment 2.
  define(3, [] { dspSBound(BOARD), dspCSeg(2); });
  useChunks(true);
  show(300 * MM, 210 * MM);
  const auto area = [&] {
    dsp90Clear();
    dspISeg(3);
    return pixelsOf(1);
  };
  const double one = area();
  ASSERT_GT(one, 1000);
  // The new blobs are 30 and 60 mm from the first with a radius of 10 mm, so they do not overlap
  // and the area grows by one blob each time.
  for (const int round : {1, 2}) {
    dspASeg(2);
    dspLab(round);
    blob(30 * round);
    dspESeg();
    EXPECT_NEAR(area() / one, 1 + round, 0.01);
  }
  // Removes the part from label 1 up to the next label. The first blob and that of label 2 remain.
  dspDelete(2, 1, DSP_NEXT_LABEL);
  EXPECT_NEAR(area() / one, 2, 0.01);
  // Segment 3 still calls the segment that is gone. It must then draw nothing, and show the blob
  // again once segment 2 has been defined anew.
  dspKSeg(2);
  EXPECT_EQ(area(), 0);
  define(2, [&] { blob(0); });
  EXPECT_EQ(area(), one);
}

TEST_F(BoardViews, APanThatMovesThePictureEqualsAFullRedraw) {
  dspBltPans(true);
  dspSetPan(0, 25);
  show(100 * MM, 70 * MM);
  dsp90Clear();
  dspISeg(1);
  for (const int direction : {DSP_PAN_LEFT, DSP_PAN_UP, DSP_PAN_RIGHT, DSP_PAN_DOWN}) {
    const dsp_pan_t pan = dspPan(direction);
    // The picture is moved and just the part that came into view is to be drawn again, so the two
    // boxes differ. That drawing belongs between dspPan and dspEPan.
    EXPECT_NE(pan.redraw, pan.window);
    dspISeg(1);
    dspEPan();
    // The order matters: the panned picture is copied before pictureOf clears the view for the
    // full redraw.
    const screen::surface_t panned = picture(), redrawn = pictureOf([] { dspISeg(1); });
    EXPECT_LT(strayPixels(panned, redrawn, 2), 10) << direction;
  }

  const box_t before = dspInqWin();
  // The limit leaves 1000 units to the left, a tenth of a pixel at 100 mm on 1000 pixels. The pan
  // stops there and hands back the whole window to be redrawn, with the view already cleared.
  dspLimits({before.ll.x - 1000, MINCOORD}, {MAXCOORD, MAXCOORD});
  const dsp_pan_t stopped = dspPan(DSP_PAN_LEFT);
  EXPECT_EQ(stopped.redraw, stopped.window);
  EXPECT_NEAR(stopped.window.ll.x, before.ll.x - 1000, MM);
  EXPECT_EQ(pixelsOf(1), 0);
}

}  // namespace
}  // namespace kavit
