// Orders into pixels.
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <random>

#include "device/drawing/bitmaps.h"
#include "device/drawing/dragged_object.h"
#include "device/drawing/regions.h"
#include "support/order_sheet.h"
#include "support/test_seed.h"

using namespace kavit;

namespace {

using L = order_list_t;

// `first` opens the outline at the lower left corner: SFILLOP starts a new fill, MOVEOP adds
// another outline to the one that is open. The last point closes the square.
L square(L orders, dsp_opcode_t first, coord_t low, coord_t high) {
  return orders.at(first, {{low, low}}).at(LINEOP, {{high, low}, {high, high}, {low, high}, {low, low}});
}

// Leaves the text open: what follows still belongs to it until the caller sends ETEXTVECOP.
L textVectors(int height) {
  L orders;
  orders.entry(STEXTVECOP).points({{0, 0}, {0, 4}, {4, 4}, {4, 0}}).operand(height);
  return orders.line({1, 2}, {4, 2});
}

// Text lower than `height` is not drawn. With `box` its outline stands in for it.
L declutter(int height, bool box) {
  L orders;
  orders.entry(DECLUTTEROP).operand(height).operand(uint8_t(box));
  return orders;
}

L grid(point_t step) {
  L orders;
  orders.entry(GRIDOP).operand(box_t{{0, 0}, {100, 100}}).operand(point_t{}).operand(step);
  return orders;
}

// With `on` at 0 clipping ends and the two points have no effect.
L clipToLine(point_t from, point_t to, int on) {
  L orders;
  orders.entry(CLIPLINEOP).points({from, to}).operand(on);
  return orders;
}

TEST(Drawing, SmallPictures) {
  // Both corners of a rectangle are painted, so this covers all 25 pixels of the sheet.
  const L everything = L().at(RFILLOP, {{0, 0}, {4, 4}});
  const struct {
    const char* what;
    // Drawn one after the other on the same sheet, so a fill, a text or a width may begin in one
    // buffer and end in the next.
    std::vector<L> buffers;
    // Rows from top to bottom with a space between them, so y = 0 comes last. A dot is an empty
    // pixel, # is colour 1 and a digit is another colour. A square filled from 0 to 4 gives
    // "####." in its top row and "....." at the bottom: fills leave out the column at x = 4 and
    // the row at y = 0.
    const char* picture;
  } cases[] = {
      {"a line leaves out its last pixel", {L().line({0, 0}, {4, 0})}, "..... ..... ..... ..... ####."},
      {"a dot is two pixels", {L().at(POINTOP, {{1, 1}})}, "..... ..... ..... .##.. ....."},
      {"width 2 has square ends",
       {L().sized(WIDTHOP, 2).line({1, 2}, {3, 2})},
       "..... ####. ####. ..... ....."},
      {"without real widths lines are thin",
       {L().set(REALWIDTHOP, 0).sized(WIDTHOP, 3).line({1, 2}, {3, 2})},
       "..... ..... .##.. ..... ....."},
      {"a thin line goes on where a wide one ended",
       {L().sized(WIDTHOP, 2).line({1, 4}, {4, 4}).sized(WIDTHOP, 0).at(LINEOP, {{4, 0}})},
       "##### ....# ....# ....# ....."},
      {"a rectangle has both corners", {L().at(RFILLOP, {{3, 1}, {1, 2}})}, "..... ..... .###. .###. ....."},
      {"as an outline", {L().set(PATTERNOP, patternOutline), everything}, "##### #...# #...# #...# #####"},
      {"with a pattern",
       {L().set(PATTERNOP, patternSmallChecks), everything},
       "##..# ##..# ..##. ..##. ##..#"},
      {"an unknown pattern is solid", {L().set(PATTERNOP, 77), everything}, "##### ##### ##### ##### #####"},
      {"a disk", {L().sized(CFILLOP, 2, {{2, 2}})}, ".###. ##### ##### ##### .###."},
      {"a circle", {L().at(MOVEOP, {{2, 2}}).sized(CIRCLEOP, 2)}, ".###. #...# #...# #...# .###."},
      {"a fill runs on into the next buffer, with a hole",
       {square({}, SFILLOP, 0, 4), square({}, MOVEOP, 1, 3).set(EFILLOP)},
       "####. #..#. #..#. ####. ....."},
      {"through a mask it is the same",
       {square(L().set(MASKFILLOP, 1).set(COLOUROP, 3), SFILLOP, 0, 4),
        square({}, SFILLOP, 1, 3).set(EFILLOP)},
       "3333. 3..3. 3..3. 3333. ....."},
      {"an unfinished fill is not drawn", {square({}, SFILLOP, 0, 4)}, "..... ..... ..... ..... ....."},
      {"large text is drawn", {declutter(4, true), textVectors(4)}, "..... ..... .###. ..... ....."},
      {"small text is its box, also in the next buffer",
       {declutter(5, true), textVectors(4), L().line({1, 3}, {4, 3}).set(ETEXTVECOP).line({2, 1}, {3, 1})},
       "##### #...# #...# #.#.# #####"},
      {"a grid", {grid({2, 3})}, "..... #.#.# ..... ..... #.#.#"},
      {"too dense a grid", {grid({1, 3})}, "..... ..... ..... ..... ....."},
      {"clipped to a line",
       {clipToLine({0, 0}, {3, 3}, 1), everything, clipToLine({}, {}, 0).at(POINTOP, {{0, 4}})},
       "##... ..... ..#.. .#... #...."},
      {"a region comes back at another place",
       {L().at(POINTOP, {{0, 0}})
            .with(SAVEREGOP, {{0, 0}, {1, 1}}, 3)
            .set(FLOODOP)
            .with(RESTREGOP, {{2, 2}}, 3),
        L().with(KILLREGOP, {}, 3).with(RESTREGOP, {{0, 0}}, 3)},
       "..... ..... ..##. ..... ....."},
      {"a move clears one column more than it leaves",
       {L().at(RFILLOP, {{0, 0}, {3, 0}}).at(MOVEREGOP, {{0, 0}, {3, 0}, {1, 0}})},
       "..... ..... ..... ..... ..###"},
      {"a pan moves the picture and clips to the stripe",
       {L().at(POINTOP, {{0, 4}}).with(PANOP, {}, panLeft).set(COLOUROP, 2).line({0, 0}, {5, 0})},
       "..##. ..... ..... ..... 22..."},
  };
  // In the move case, columns 0 to 3 go one to the right. Only column 0 is vacated, but column 1
  // is cleared too, which leaves "..###". In the pan case, half of five columns is 2: the dot
  // moves from column 0 to 2, and the line from 0 to 5 is cut to the two columns that were
  // uncovered. The clip line from (0, 0) to (3, 3) lets three pixels through, as it leaves out its
  // last one like a drawn line.
  for (const auto& c : cases) {
    order_sheet_t sheet(5, 5);
    for (const L& buffer : c.buffers) sheet.draw(buffer);
    EXPECT_EQ(sheet.picture(), c.picture) << c.what;
  }
}

TEST(Drawing, ColoursAndModesOverAPixelOfColour5) {
  const struct {
    L orders;
    // What the pixel holds after the last dot. Foreground modes work on the bit worth 64 above the
    // colour: drawing gives 64 + 5, undrawing takes the bit away and brings 5 back. RASTEROP 2
    // combines by exclusive or, 5 ^ 6 = 3. Highlighting turns 5 into 5 ^ 127 = 122, and undrawing
    // the foreground then leaves 58.
    int pixel;
  } cases[] = {
      {L().set(COLOUROP, 0), 9},  // 0 and the background change places
      {L().set(COLOUROP, 9), 0},
      {L().set(COLOUROP, -1), 127},
      {L().set(MODEOP, modeUndraw).set(MODEOP, modeBG), 9},
      {L().set(MODEOP, modeFG), 64 + 5},
      {L().set(MODEOP, modeFG).at(POINTOP, {{0, 0}}).set(MODEOP, modeUndraw), 5},
      {L().set(MODEOP, modeBGtoFG), 64},
      {L().set(COLOUROP, 6).set(RASTEROP, 2), 3},
      {L().at(HILITERECTOP, {{0, 0}, {0, 0}}).set(MODEOP, modeFG).set(MODEOP, modeUndraw), (5 ^ 127) - 64},
  };
  for (const auto& c : cases) {
    order_sheet_t sheet(1, 1);
    sheet.state.background = 9;
    // All three draws share one state: the case starts with colour 5 set, and what it sets decides
    // how the last dot is painted.
    sheet.draw(L().set(COLOUROP, 5).at(POINTOP, {{0, 0}})).draw(c.orders).draw(L().at(POINTOP, {{0, 0}}));
    EXPECT_EQ(sheet.at(0, 0), c.pixel) << &c - cases;
  }
}

// Every pixel clearly within `reach` of the middle line is painted, and none clearly beyond it.
template <class distance_t>
void expectBand(const order_sheet_t& sheet, double reach, double doubt, distance_t distance) {
  for (int y = 0; y < sheet.surface.height(); ++y)
    for (int x = 0; x < sheet.surface.width(); ++x) {
      // Negative inside the band. With a reach of 5 and a doubt of 2, pixels nearer than 3 must be
      // painted, those beyond 7 must not, and those between are not judged, since rounding may go
      // either way there.
      const double beyond = distance(x, y) - reach;
      if (std::abs(beyond) > doubt) {
        // A failed ASSERT leaves only this function, so the loops of the callers look at
        // `HasFailure` to stop.
        ASSERT_EQ(sheet.at(x, y), beyond < 0) << x << "," << y;
      }
    }
}

TEST(Drawing, WideLinesCoverWhatIsNearThem) {
  std::mt19937 random(testSeed(1));
  const auto below = [&](int limit) { return int(random() % limit); };
  for (int round = 0; round < 200 && !HasFailure(); ++round) {
    // Every fourth round gives an upright line and every fifth a level one. In every twentieth,
    // from round 0 on, both hold and the line shrinks to a point. Braces evaluate from left to
    // right, so a seed gives the same lines each time.
    const point_t a{below(80), below(80)}, b{round % 4 ? below(80) : a.x, round % 5 ? below(80) : a.y};
    const int width = 8 + below(20);
    order_sheet_t sheet(80, 80);
    sheet.draw(L().sized(WIDTHOP, width).line(a, b));
    SCOPED_TRACE(round);
    expectBand(sheet, width / 2.0, 2, [&](double x, double y) {
      const double dx = b.x - a.x, dy = b.y - a.y;
      // Where the nearest point of the line lies, from 0 at a to 1 at b. The clamp makes the ends
      // round: for a line from 0 to 10, a pixel at 15 gets 1.5, cut to 1, and so a distance of 5.
      // A line without length would divide by zero and is measured from a.
      const double along =
          a == b ? 0 : std::clamp(((x - a.x) * dx + (y - a.y) * dy) / (dx * dx + dy * dy), 0.0, 1.0);
      return std::hypot(x - a.x - along * dx, y - a.y - along * dy);
    });
  }
}

TEST(Drawing, WideArcsCoverWhatIsNearThemWhicheverWayTheyGo) {
  constexpr double turn = 2 * std::numbers::pi;
  std::mt19937 random(testSeed(2));
  for (int round = 0; round < 400 && !HasFailure(); ++round) {
    const int radius = 8 + int(random() % 30), width = 8 + int(random() % 20);
    const bool clockwise = round % 2;
    // Angles go in steps of 1/48 turn, or 7.5 degrees. The sweep runs from 1 to 47 steps, so an
    // arc is never empty and never a full circle.
    const double first = turn * (random() % 48) / 48, sweep = turn * (1 + random() % 47) / 48,
                 sense = clockwise ? -1 : 1;
    // Rounds to whole units, so the ends may lie slightly off the true circle. The band below
    // allows a doubt of 3 for arcs, against 2 for lines.
    const auto pointAt = [&](double angle) {
      return point_t{50 + int(std::lround(radius * std::cos(angle))),
                     50 + int(std::lround(radius * std::sin(angle)))};
    };
    const point_t start = pointAt(first), end = pointAt(first + sense * sweep);
    order_sheet_t sheet(100, 100);
    sheet.draw(L().sized(WIDTHOP, width).arc(start, {50, 50}, radius, end, clockwise));
    SCOPED_TRACE(round);
    expectBand(sheet, width / 2.0, 3, [&](double x, double y) {
      // How far round from the start the pixel lies, in the direction of travel. The difference of
      // the angles may be as low as -1.5 turns, and adding two turns keeps it positive, as `fmod`
      // would otherwise return a negative rest.
      const double angle = std::fmod(sense * (std::atan2(y - 50, x - 50) - first) + 2 * turn, turn);
      if (angle <= sweep) return std::abs(std::hypot(x - 50, y - 50) - radius);
      // Outside the sweep the nearest part of the arc is one of its two ends.
      return std::min(std::hypot(x - start.x, y - start.y), std::hypot(x - end.x, y - end.y));
    });
  }
}

TEST(Drawing, NarrowArcsAreAsWideAsLinesAlsoWhereRoundingMovesAnEnd) {
  const auto breadthAt = [](int row, L orders) {
    order_sheet_t sheet(60, 60);
    sheet.draw(orders);
    int breadth = 0;
    for (int x = 0; x < 60; ++x) breadth += sheet.at(x, row) != 0;
    return breadth;
  };
  for (const int width : {2, 3, 4}) {
    const int ofLine = breadthAt(35, L().sized(WIDTHOP, width).line({10, 20}, {10, 50}));
    // The exact end is at 40, with 39 and 41 one unit off the circle. Row 25 is 15 above the
    // centre, half the radius, hence the 30 degrees.
    for (const int end : {39, 40, 41}) {  // the arc crosses the row at 30 degrees
      const int ofArc = breadthAt(25, L().sized(WIDTHOP, width).arc({40, 10}, {10, 10}, 30, {10, end}));
      // A row cuts the arc at a slant there, so it meets more pixels than the width: 4 / cos 30°
      // is about 4.6.
      EXPECT_NEAR(ofArc, ofLine / std::cos(std::numbers::pi / 6), 1) << width << ' ' << end;
    }
  }
}

TEST(Drawing, SlantedLinesAreAsWideAsLevelOnes) {
  const auto breadthOf = [](int width, int rise) {
    order_sheet_t sheet(60, 60);
    sheet.draw(L().sized(WIDTHOP, width).line({10, 10}, {50, 10 + rise}));
    int painted = 0;
    // Ten columns from the middle of the line, well away from its ends.
    for (int x = 25; x < 35; ++x)
      for (int y = 0; y < 60; ++y) painted += sheet.at(x, y) != 0;
    // The mean height of a column, turned into the breadth across the line. With a rise of 30 the
    // line is 50 long, so the factor is 40 / 50, and a column of five pixels stands for a width of
    // 4.
    return painted / 10.0 * 40 / std::hypot(40, rise);
  };
  for (int width = 2; width < 10; ++width)
    for (const int rise : {2, 10, 20, 30, 40})
      EXPECT_NEAR(breadthOf(width, rise), breadthOf(width, 0), 1) << width << ' ' << rise;
}

TEST(Drawing, AVeryLargeArcStaysRound) {
  order_sheet_t sheet(9, 9);
  // A half circle whose rightmost point is -8996 + 9000 = 4. Within the nine rows it bends by less
  // than a thousandth of a pixel, so it has to show as one straight column at x = 4.
  sheet.draw(L().arc({-8996, -8996}, {-8996, 4}, 9000, {-8996, 9004}));
  EXPECT_EQ(sheet.count(1), 9);
  EXPECT_EQ(sheet.at(4, 4), 1);
}

TEST(Drawing, AnArcOfTwoThirdsOfATurnKeepsItsPlace) {
  order_sheet_t sheet(30, 30);
  sheet.draw(L().arc({21, 25}, {15, 15}, 11, {22, 7}));
  // The arc goes the long way round, over the left side, where 15 - 11 = 4. Both ends are off the
  // circle, so column 3 will do as well.
  EXPECT_TRUE(sheet.at(3, 15) || sheet.at(4, 15)) << sheet.picture();
}

TEST(Drawing, AStarIsFilledEvenOdd) {
  order_sheet_t sheet(100, 100);
  // The outline crosses itself and goes round the middle twice, which leaves it empty by the
  // even-odd rule, while the tips are surrounded once. The single move before the end adds no
  // area.
  sheet.draw(L().at(SFILLOP, {{50, 95}})
                 .at(LINEOP, {{76, 14}, {7, 64}, {93, 64}, {24, 14}, {50, 95}})
                 .at(MOVEOP, {{}})
                 .set(EFILLOP));
  EXPECT_EQ(sheet.at(50, 50), 0);
  for (const point_t tip : {point_t{50, 80}, {20, 60}, {80, 60}, {32, 26}, {68, 26}})
    EXPECT_EQ(sheet.at(tip.x, tip.y), 1);
}

TEST(Drawing, TurnedTextIsUprightCharactersInARow) {
  const auto pictureOf = [](const L& orders) { return order_sheet_t(60, 60).draw(orders).picture(); };
  const L first = L().text({25, 20}, "A");
  // Without this, text that draws nothing at all would pass the comparisons below, since blank
  // pictures are equal.
  EXPECT_NE(pictureOf(first), pictureOf({}));
  // The second character is put where the turned row should have it: 15 up at 90 degrees, 8 right
  // and 8 down at -45, 8 to the left when mirrored. Mirrored at 90 degrees the row runs downwards,
  // so "BA" has its B on top.
  EXPECT_EQ(pictureOf(L().text({25, 20}, "AB", 90)), pictureOf(L(first).text({25, 35}, "B")));
  EXPECT_EQ(pictureOf(L().text({25, 20}, "AB", -45)), pictureOf(L(first).text({33, 12}, "B")));
  EXPECT_EQ(pictureOf(L().text({25, 20}, "AB", 0, orderMirrored)), pictureOf(L(first).text({17, 20}, "B")));
  EXPECT_EQ(pictureOf(L().text({25, 20}, "BA", 90, orderMirrored)), pictureOf(L(first).text({25, 35}, "B")));
}

TEST(Drawing, BitmapsAndIcons) {
  order_sheet_t sheet(10, 3);
  sheet.state.background = 2;
  // One hex digit for each row of four pixels, the top row first: c is 1100 and 3 is 0011.
  const std::string rows[] = {"c", "3"};
  const int32_t bitmap = vddDefineBitmap(4, 2, 1, 1, rows);
  vddCreateIcon(FIRST_VIEW, "icon", 2, 1)->row(0)[1] = 7;
  // Gives the icon just created the number 40, by which ICONOP and `vddDestroyIcon` find it.
  vddSetWindowData(40);
  L orders;
  orders.entry(BITMAPOP).point({1, 1}).operand(bitmap).operand(0);
  // The last operand is the colour of the clear bits. The first bitmap has 0 there and shows
  // background 2, this one shows 3.
  orders.entry(BITMAPOP).point({6, 1}).operand(bitmap).operand(3);
  orders.entry(ICONOP).point({0, 0}).operand(40);
  EXPECT_EQ(sheet.draw(orders).picture(), "##22.##33. 22##.33##. .7........");

  EXPECT_TRUE(vddDeleteBitmap(bitmap));
  vddDestroyIcon(40);
  // Orders that name a deleted bitmap or icon draw nothing, so all 30 flooded pixels keep the
  // background.
  EXPECT_EQ(sheet.draw(L().set(FLOODOP)).draw(orders).count(2), 30);
}

TEST(Drawing, PicksTheFirstSixteenColours) {
  order_sheet_t sheet(20, 1);
  // Colours fall from 30 to 11, so the first sixteen are 30 to 15. The rectangle reaches beyond
  // the sheet on both sides and has to be clipped.
  for (int x = 0; x < 20; ++x) sheet.surface.row(0)[x] = screen::colour_t(30 - x);
  sheet.draw(L().at(PICKCOLSOP, {{-5, -5}, {50, 5}}));
  ASSERT_EQ(vddGetPickableColours().size(), 16u);
  EXPECT_EQ(vddGetPickableColours().back(), 15);
}

L randomOrders(unsigned seed) {
  std::mt19937 random(testSeed(seed));
  const auto below = [&](int limit) { return int(random() % limit); };
  L orders;
  for (int i = 0; i < 60; ++i) {
    // Points range from -10 to 129, past the edges of a sheet of 120. q is at least 2 above and to
    // the right of p.
    const point_t p{below(140) - 10, below(140) - 10}, q{p.x + 2 + below(20), p.y + 2 + below(20)};
    const int radius = 4 + below(12);
    switch (below(11)) {
      case 0:
        // RASTEROP 2 is exclusive or, so a pixel painted twice by mistake would show in the
        // picture.
        orders.set(COLOUROP, 1 + below(9)).set(RASTEROP, 1 + below(2));
        break;
      case 1:
        orders.sized(WIDTHOP, below(12)).set(STYPEOP, below(2));
        break;
      case 2:
        orders.set(PATTERNOP, below(patternFirstBitmap));
        break;
      case 3:
        orders.line(p, q);
        break;
      case 4:
        // Starts wherever the order before it ended, so that position has to be right even if the
        // earlier order lay outside the rectangle being drawn.
        orders.at(LINEOP, {p});
        break;
      case 5:
        // From the right of the centre to its top: a quarter turn one way, three quarters the
        // other.
        orders.arc({p.x + radius, p.y}, p, radius, {p.x, p.y + radius}, below(2));
        break;
      case 6:
        orders.sized(CFILLOP, radius, {p}).sized(CIRCLEOP, radius + 4);
        break;
      case 7:
        orders.at(RFILLOP, {p, q});
        break;
      case 8:
        orders.at(FINGEROP, {p, {p.x, q.y}, {q.x, p.y}, q});
        break;
      case 9:
        orders.at(SFILLOP, {p}).at(LINEOP, {q, {below(120), below(120)}, p}).set(EFILLOP);
        break;
      default:
        orders.text(p, "pad");
    }
  }
  return orders;
}

TEST(Drawing, RectangleByRectangleGivesTheSamePicture) {
  std::vector<screen::pixel_box_t> tiles;
  // Sixteen tiles in four rows of four cover the sheet of 120 by 120 without gap or overlap. Tile
  // 5, for instance, starts at (30, 30).
  for (int i = 0; i < 16; ++i) tiles.push_back({i % 4 * 30, i / 4 * 30, 30, 30});
  for (unsigned seed = 0; seed < 100; ++seed) {
    const L orders = randomOrders(seed);
    const screen::surface_t whole = order_sheet_t(120, 120).draw(orders).surface;
    order_sheet_t sheet(120, 120);
    // Goes through all the orders for each tile, with drawing clipped to it. The result has to
    // match one pass over the whole sheet, also along the seams.
    vpReplayRectangles(sheet.state, orders.bytes, tiles);
    EXPECT_TRUE(sheet.surface == whole) << seed;
  }
}

// Segment files come from outside, so any bytes may arrive.
TEST(Drawing, NonsenseStaysInsideTheClipRectangle) {
  std::mt19937 random(testSeed(3));
  for (int round = 0; round < 100; ++round) {
    order_stream_t bytes;
    for (int i = 0; i < 100; ++i) {
      const auto opcode = dsp_opcode_t(random() % (CLIPLINEOP + 1));
      if (opcode == PANOP || opcode == VIEWOP || opcode == CURSOROP || opcode == DYNBEGINOP ||
          opcode == DELAYOP)
        continue;
      // The shift by 0 to 31 bits mixes small values with very large ones.
      const auto any = [&] { return coord_t(random()) >> (random() % 32); };
      order16_writer_t writer(bytes, opcode, random());
      // How many lengths, points and operands follow is left to chance, so an order may have too
      // few or too many for its opcode.
      if (random() % 2) writer.lengths({any()});
      for (int points = random() % 5; points > 0; --points) writer.point({any(), any()});
      for (int operands = random() % 9; operands > 0; --operands) writer.operand(any());
    }
    order_sheet_t sheet(30, 30);
    // The rectangle counts rows from the top and covers 20 of 30. `at` counts from the bottom, so
    // the ten rows that must stay empty are y = 0 to 9.
    vddSetClipRect(sheet.state, {0, 0, 30, 20});
    vpinterpret(sheet.state, bytes);
    for (int y = 0; y < 10; ++y)
      for (int x = 0; x < 30; ++x) ASSERT_EQ(sheet.at(x, y), 0) << round;
  }
}

TEST(Drawing, ARegionIsSavedOnlyInTheFirstPass) {
  order_sheet_t sheet(4, 1);
  const screen::pixel_box_t halves[] = {{0, 0, 2, 1}, {2, 0, 2, 1}};
  // The stream runs once for each half. By the second pass the left half is filled already, and
  // saving again would put that into the region. Restoring has to bring back four empty pixels.
  vpReplayRectangles(sheet.state,
                     L().with(SAVEREGOP, {{0, 0}, {3, 0}}, 1).at(RFILLOP, {{0, 0}, {3, 0}}).bytes, halves);
  EXPECT_EQ(sheet.picture(), "####");
  EXPECT_EQ(sheet.draw(L().with(RESTREGOP, {{0, 0}}, 1)).picture(), "....");
}

TEST(Drawing, TheDraggedObjectMovesInTheOverlayOnly) {
  order_sheet_t sheet(60, 40);
  screen::pixel_box_t box;
  EXPECT_EQ(vddChunkBounds(sheet.state, L().at(MOVEOP, {{9, 9}}).bytes, box), chunkEmpty);
  // The sheet is 60 wide and the line runs to 70, so it does not fit whole. The move before it
  // paints nothing and has no bounds.
  EXPECT_EQ(vddChunkBounds(sheet.state, L().line({10, 10}, {70, 10}).bytes, box), chunkNeedsClipping);
  const L object = L().line({10, 10}, {20, 10});
  ASSERT_EQ(vddChunkBounds(sheet.state, object.bytes, box), chunkInside);

  // The ground covers columns 0 to 29, and the object is drawn over it in the foreground, so its
  // pixels hold 3 and the overlay bit together.
  sheet.draw(L().set(COLOUROP, 3).at(RFILLOP, {{0, 0}, {29, 39}}).set(MODEOP, modeFG)).draw(object);
  vddSaveRegion(box);
  vddClearRegion(sheet.state, {box.x, box.y});
  vddRestoreRegion({box.x + 30, box.y});
  // All 1200 pixels of the ground are plain colour 3 again where the object was. Its ten pixels
  // now stand over empty ground, 30 columns further on, and hold 64 alone.
  EXPECT_EQ(sheet.count(3), 30 * 40);
  EXPECT_EQ(sheet.count(64), 10);
}

TEST(Mapping, KeepsTheShapeOfTheWindow) {
  order_sheet_t sheet(500, 400);
  sheet.draw(L().box(WINDOWOP, {{0, 0}, {999, 799}}));
  EXPECT_TRUE(sheet.state.mapA.exact);
  // Two units a pixel both ways, with nothing left over. Pixels count from the top, so y = 0 falls
  // on row 399.
  EXPECT_EQ(vpMapPoint(sheet.state, {999, 0}), (screen::pixel_t{499, 399}));

  sheet.draw(
      L().box(WINDOWOP, {{0, 0}, {999, 999}}).box(WINDOWOP, {{0, 0}, {0, 50}}));  // the second is refused
  // A square window on a sheet of 500 by 400 is limited by the height: 2.5 units a pixel and 400
  // columns, which leaves a margin of 50 on either side.
  EXPECT_EQ(vpMapPoint(sheet.state, {0, 999}), (screen::pixel_t{50, 0}));
  // Points outside the window can be converted too: row 400 is just below the last one and gives a
  // negative y.
  EXPECT_EQ(vpUnmapPoint(sheet.state, {51, 400}), (point_t{3, -3}));
}

TEST(Mapping, SetBPutsAWorldPointWhereSetADoes) {
  const point_t whole{-400000, -300000}, corner{100000, 50000}, probe{150000, 120000};
  order_sheet_t sheet(500, 400);
  sheet.draw(L().ndc(LLDNDCOP, whole, 6)
                 .box(LLDWINOP, {whole, {600000, 500000}})
                 .ndc(WINNDCOP, corner, 3)
                 .set(RANGECHECKOP, 1));
  sheet.draw(L().ndc(NDCOP, whole, 6).box(WINDOWOP, {corner, {199999, 129999}}));
  ASSERT_TRUE(sheet.state.setBInUse);
  const screen::pixel_t pixel = vpMapWorldPoint(sheet.state, probe);
  // The window of 100000 by 80000 units has 200 to a pixel. The probe is 50000 right of its
  // corner, or 250 pixels, and 70000 above it, or 350 rows, and 399 - 350 = 49.
  EXPECT_NEAR(pixel.x, 250, 2);
  EXPECT_NEAR(pixel.y, 49, 2);
  // Converts back through the other set. Agreement within 8 units is far finer than the 200 units
  // of a pixel.
  vddUseSetAOf(sheet.state);
  EXPECT_NEAR(vpUnmapToWorld(sheet.state, {250, 49}).y, probe.y, 8);
}

}  // namespace
