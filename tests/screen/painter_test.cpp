/*
 * Paints into small surfaces in memory and compares the result as text or pixel by pixel. A table
 * pins down which pixels the shapes cover; random shapes then check clipping, double painting and
 * the changed box against an unclipped picture. The font tests look at the glyphs, drawing them
 * with the same painter, and at the conversion of text to font codes.
 */
#include "screen/painter.h"

#include <gtest/gtest.h>
#include <random>
#include <set>

#include "screen/font.h"
#include "support/screenshot.h"
#include "support/test_seed.h"

namespace kavit::screen {
namespace {

// Only the last digit of a colour is shown, so 7 and 127 look alike, and colour 0 is a dot. The
// loop's step puts a '|' after every row, the last included.
std::string rowsOf(const surface_t& surface) {
  std::string rows;
  for (int y = 0; y < surface.height(); ++y, rows += '|')
    for (int x = 0; x < surface.width(); ++x)
      rows += surface.at(x, y) ? char('0' + surface.at(x, y) % 10) : '.';
  return rows;
}

TEST(Painter, CoversThePixelsThatItPromises) {
  const struct {
    void (*paint)(painter_t&);
    const char* rows;
  } cases[] = {
      {[](painter_t& p) {
         // The end point is left out, so (4,2) stays empty. Halves go down in both directions: (1,
         // 0.5) lands in row 1 and (3, 1.5) in row 2, here and in the reversed line below.
         p.drawLine({0, 0}, {4, 2});
       },
       "1....|.11..|...1.|.....|"},
      {[](painter_t& p) {
         p.drawLine({4, 2}, {0, 0});
       },
       ".....|.11..|...11|.....|"},
      {[](painter_t& p) {
         p.drawLine({-200000000, 1}, {200000000, 1});
       },
       ".....|11111|.....|.....|"},
      {[](painter_t& p) {
         p.dashes = DOTTED_LINE, p.drawLine({0, 0}, {5, 0});
       },
       "11..1|.....|.....|.....|"},
      {[](painter_t& p) {
         p.drawBox({1, 0, 4, 3});
       },
       ".1111|.1..1|.1111|.....|"},
      {[](painter_t& p) {
         p.fillBox({1, 1, 2, 9});
       },
       ".....|.11..|.11..|.11..|"},
      {[](painter_t& p) {
         p.fillEllipse({0, 0, 5, 4});
       },
       ".111.|11111|11111|.111.|"},
      {[](painter_t& p) {
         p.drawEllipse({0, 0, 5, 4});
       },
       ".111.|1...1|1...1|.111.|"},
      {[](painter_t& p) {
         p.fillPolygon(std::vector<pixel_t>{{0, 0}, {4, 0}, {0, 4}});
       },
       "1111.|111..|11...|1....|"},
      {[](painter_t& p) {
         // The pattern is anchored to the surface, not to the box: at x = 1 the second bit of 0xA0
         // is 0, so the row begins with paper 2.
         p.fill = fill_t::pattern, p.pattern = {0xA0, 0x50}, p.paper = 2, p.fillBox({1, 0, 3, 2});
       },
       ".212.|.121.|.....|.....|"},
      {[](painter_t& p) { p.fillRow(0, 0, 5), p.ink = 6, p.planeMask = 2, p.fillRow(0, 1, 3); },
       "13311|.....|.....|.....|"},
      {[](painter_t& p) {
         p.mix = mix_t::invert, p.drawPoint({2, 0});
       },
       "..7..|.....|.....|.....|"},
      {[](painter_t& p) {
         // Two bytes make a row of the mask, so 0xA0 is row 0 and 0x40 is row 1. Clear bits paint
         // nothing.
         p.stamp(mask_t(3, 2, std::vector<uint8_t>{0xA0, 0, 0x40}, 2), {2, 2});
       },
       ".....|.....|..1.1|...1.|"},
      {[](painter_t& p) {
         p.drawLine({0, 0}, {3, 3}), p.copy(*p.target, {0, 0, 3, 3}, {1, 1});
       },
       "1....|.1...|..1..|...1.|"},
  };
  for (const auto& [paint, rows] : cases) {
    surface_t surface(5, 4);
    painter_t painter{.target = &surface, .ink = 1};
    paint(painter);
    EXPECT_EQ(rowsOf(surface), rows);
  }
}

TEST(Painter, ClippingCutsWithoutMovingAndNoPixelIsPaintedTwice) {
  std::mt19937 random(testSeed(1));
  const auto place = [&] { return int(random() % 120) - 40; };
  for (int round = 0; round < 3000; ++round) {
    const pixel_t corners[] = {
        {place(), place()}, {place(), place()}, {place(), place()}, {place(), place()}};
    // All places are drawn in every round, whichever shape uses them, and braced lists are
    // evaluated left to right, so a given seed repeats the same rounds.
    const pixel_box_t box{place(), place(), place(), place()}, clip{place(), place(), 30, 30};
    const auto paint = [&](const painter_t& painter) {
      switch (round % 6) {
        case 0:
          return painter.drawLine(corners[0], corners[1]);
        case 1:
          return painter.fillPolygon(corners);
        case 2:
          return painter.drawBox(box);
        case 3:
          return painter.drawEllipse(box);
        case 4:
          return painter.fillEllipse(box);
        case 5:
          return painter.drawText(corners[0], "clipped");
      }
    };
    surface_t whole(40, 40), clipped(40, 40), expected(40, 40);
    paint({.target = &whole, .ink = 1});
    // Exclusive-or turns a pixel painted twice back to 0, which the comparison with the clipped
    // copy of the plain picture then shows.
    paint({.target = &clipped, .clip = clip, .ink = 1, .mix = mix_t::exclusive_or});
    painter_t{.target = &expected, .clip = clip}.copy(whole, whole.box(), {0, 0});
    ASSERT_EQ(rowsOf(clipped), rowsOf(expected)) << round;

    // Filling the reported box must blank the whole picture; a pixel painted outside that box
    // would survive.
    painter_t{.target = &whole}.fillBox(whole.takeChanged());
    ASSERT_EQ(whole, surface_t(40, 40)) << "painted outside the changed box in round " << round;
  }
}

TEST(Painter, NeighbouringPolygonsTile) {
  surface_t surface(30, 30);
  const painter_t painter{.target = &surface, .ink = 1, .mix = mix_t::exclusive_or};
  const pixel_t corners[] = {{0, 0}, {30, 0}, {30, 30}, {0, 30}, {0, 0}};
  // The triangles meet at (11,17). An edge pixel painted by two neighbours, like one painted by
  // neither, would end as 0 instead of 1.
  for (int i = 0; i < 4; ++i) painter.fillPolygon(std::array{corners[i], corners[i + 1], pixel_t{11, 17}});
  EXPECT_EQ(surface, surface_t(30, 30, 1));
}

TEST(Font, EveryCharacterHasAPictureOfItsOwn) {
  surface_t sheet(66 * FONT_WIDTH, 8 * FONT_HEIGHT);
  const painter_t painter{.target = &sheet, .ink = 1};
  // Starting with the blank makes a character without a picture fail, as well as a duplicate.
  std::set<glyph_t> seen{glyphOf(' ')};
  for (int code = '!'; code < 256; ++code) {
    if (code > '~' && code <= 0xA0) continue;
    EXPECT_TRUE(seen.insert(glyphOf(code)).second) << code;
    painter.drawText({(code % 64 + 1) * FONT_WIDTH, (code / 64 + 1) * FONT_HEIGHT},
                     std::string(1, char(code)));
  }
  painter.drawText({8, 82}, "The quick brown fox jumps over the lazy dog. 0O 1lI 5S 8B 2Z");
  painter.drawText({8, 97}, "File Edit View Route Tools Reports Options Macros Help (0.25 mm)");
  painter.drawText({8, 112}, "Minimum track width, via-to-pad spacing: NET_VCC3V3 [87.5%]");
  setColourTable({rgb_t{230, 230, 230}});
  keepPicture("font", sheet);
}

TEST(Font, ReadsUtf8AndLatin1) {
  // The literals are split because \xBC would take the following f as another hex digit.
  EXPECT_EQ(inFontCodes("pr\xC3\xBC"
                        "f \xC3\x96l"),
            "pr\xFC"
            "f \xD6l");
  EXPECT_EQ(inFontCodes("pr\xFC"
                        "f"),
            "pr\xFC"
            "f");
  EXPECT_EQ(inFontCodes("\xD0\xBF\xE2\x82\xAC!"), "?" "?!");
  EXPECT_EQ(inFontCodes("cut \xC3"), "cut \xC3");
}

}  // namespace
}  // namespace kavit::screen
