#include "display/text/text_lines.h"

#include "display_fixture.h"

namespace kavit::display {
namespace {

TEST(TextLines, MarkersTakeNoColumnUnlessDoubled) {
  const struct {
    std::string text;
    bar_markers_t markers;
    size_t start;
    std::string expected;  // barred characters in upper case, and a dot for each column before the start
  } cases[] = {
      {"a{bx}d", {'{', '}'}, 0, "aBXd/"},
      {"a{{b}}c}d", {'{', '}'}, 0, "a{b}cd/"},
      {"|ab|c||d", {'|', '|'}, 0, "ABc|d/"},
      {"{a\nb}c", {'{', '}'}, 0, "A/Bc/"},
      {"x\n{ab}c", {'{', '}'}, 4, ".Bc/"},
      {"\ta\nabc\td", {DSP_NO_BAR, DSP_NO_BAR}, 0, "        a/abc   d/"},
  };
  for (const auto& [text, markers, start, expected] : cases) {
    std::string shown;
    for (const text_line_t& line : linesOf(text, start, markers)) {
      shown.append(line.before.size(), '.');
      for (size_t i = 0; i < line.characters.size(); ++i)
        shown += line.bars[i] == 25 ? char(std::toupper(line.characters[i])) : line.characters[i];
      shown += '/';
    }
    EXPECT_EQ(shown, expected);
  }
}

class Text : public display_test_t {
 protected:
  // At height 9 the grid of the glyphs is that of the world, and a character is 8 wide.
  static void useStrokes(int justification = DSP_LEFT, length_t height = 9) {
    dspSetText(STDFONT, height, 0, justification, false, DSP_SOFTWARE_TEXT);
  }
  box_t inkedBox() const {
    const screen::surface_t& shown = picture();
    box_t box;
    for (int y = 0; y < SIZE; ++y)
      for (int x = 0; x < SIZE; ++x)
        if (shown.at(x, SIZE - 1 - y) != 0) box = united(box, {{x, y}, {x, y}});
    return box;
  }
};

TEST_F(Text, BecomesTheStrokesOfItsCharacters) {
  useStrokes(DSP_CENTRED);
  dspSetBar('$', '$');
  dspMove({100, 100});
  EXPECT_EQ(sentBy([] { dspText("\n $_$ "); }),
            "move to 96,86\nline drawn to 103,86\nmove to 100,100\n"
            "move to 96,97\nline drawn to 104,97\nmove to 100,100\n");
  EXPECT_EQ(sentBy([] { dspNthC("abc", 2, '_'); }),
            "move to 104,99\nline drawn to 111,99\nmove to 100,100\n");
  EXPECT_EQ(sentBy([] { dspFFText("_$$", 1); }), "move to 96,99\nline drawn to 103,99\nmove to 100,100\n");
  EXPECT_EQ(sentBy([] { dspText("abc", 7); }), "");
}

TEST_F(Text, IsMeasuredLineByLine) {
  dspMove({100, 100});
  useStrokes(DSP_RIGHT);
  const dsp_text_boxes_t boxes = dspBxText("abc\n\nabcde", 0, 1);
  EXPECT_EQ(boxes.lines, 2);
  EXPECT_EQ(boxes.corners, (std::vector<point_t>{{76, 96}, {100, 96}, {100, 109}, {76, 109}}));
  EXPECT_EQ(dspBxText("abc\n\nabcde").box, (box_t{{60, 70}, {100, 109}}));
  for (const char* empty : {"", "\n\n"}) EXPECT_EQ(dspBxText(empty).box, (box_t{{100, 100}, {100, 100}}));
  useStrokes();
  EXPECT_EQ(dspSmBxText("abc", 1).box, (box_t{{108, 100}, {124, 109}}));
  EXPECT_EQ(boxChar("a\nbc", 0, 0), (box_t{{0, -17}, {16, 9}}));
  dspWidth(3);
  EXPECT_EQ(dspBxText("a").box, (box_t{{98, 94}, {110, 111}}));
  useStrokes(DSP_LEFT, 0);
  EXPECT_EQ(dspBxText("a").box, (box_t{{100, 100}, {100, 100}}));
}

TEST_F(Text, LiesInsideWhatWasMeasuredAndFillsMostOfIt) {
  for (const font_id font : {STDFONT, HARDFONT}) {
    for (const int justification : {DSP_LEFT, DSP_CENTRED, DSP_RIGHT}) {
      const bool strokes = font == STDFONT;
      dspSetText(font, 18, orien_t(strokes * justification * 90), justification, strokes,
                 strokes ? DSP_SOFTWARE_TEXT : DSP_HARDWARE_TEXT);
      dsp90Clear();
      dspMove({200, 200});
      dspText("Hedge\nWig");
      const box_t measured = dspBxText("Hedge\nWig").box, inked = inkedBox();
      EXPECT_EQ(box_relation(measured, inked), relation_t::inside) << measured << inked;
      EXPECT_EQ(box_relation(grown(inked, 7), measured), relation_t::inside) << measured << inked;
    }
  }
}

TEST_F(Text, TooSmallToReadBecomesItsBoxOrNothing) {
  useStrokes();
  dspMove({100, 100});
  dspSTH(30, true);
  EXPECT_EQ(sentBy([] { dspText("ab"); }),
            "move to 100,96\nline drawn to 100,109\nline drawn to 116,109\nline drawn to 116,96\n"
            "line drawn to 100,96\nmove to 100,100\nmove to 100,100\n");
  dspSTH(30, false);
  EXPECT_EQ(sentBy([] { dspText("ab"); }), "move to 100,100\n");
}

TEST_F(Text, InASegmentOutlivesItsFontSize) {
  define(1, [] { dspPoint({1, 1}), useStrokes(DSP_LEFT, 53), dspStr({50, 50}, "H"); });
  dspISeg(1);
  const box_t before = inkedBox();
  EXPECT_EQ(before, (box_t{{1, 1}, {85, 96}}));
  dspKAFonts();
  dsp90Clear();
  dspISeg(1);
  EXPECT_EQ(inkedBox(), before);
  EXPECT_EQ(dspBxText("H").lines, 1);
}

TEST_F(Text, ALineThatIsTooLongIsReportedAndTheOthersAreDrawn) {
  useStrokes();
  std::string text(70000, '_');
  text[text.size() - 2] = '\n';
  EXPECT_EQ(logOf([&] {
              dspStr({10, 100}, text);
            }),
            "DPX: Entry too large for pipeline buffer (buffer/buff_geom)\n");
  EXPECT_EQ(inkedBox(), (box_t{{10, 86}, {16, 86}}));
}

TEST_F(Text, CallersFontsAreFittedToSixteenBitsAndDrawnAtAnyHeight) {
  dspSFont(7, {10000, 10000}, 100000, 50000, 0.1, 0.2, 1.5);
  for (const char code : {'a', 'b', '\n'}) {
    dspSChar(7, code);
    dspMove({10000, 10000}), dspDraw({60000, 10000});
    dspEChar();
  }
  dspAChar(7, 'b');
  dspDraw({60000, 110000});
  dspEChar();
  dspTFont(7);
  dspTFont(7);
  EXPECT_EQ(dspInqVp(), view);
  EXPECT_EQ(dspInqCharSize(7, 'b'), 36);

  dpxFont font;
  dspInqFont(7, font);
  EXPECT_EQ(std::tuple(font.scaleNumerator, font.scaleDenominator, font.height, font.width),
            std::tuple(8191, 25000, 32763, 16381));
  dspSetText(7, 100, 0, DSP_LEFT, false, DSP_SOFTWARE_TEXT);
  dspStr({100, 100}, "ab");
  EXPECT_EQ(inkedBox(), (box_t{{100, 100}, {209, 198}}));

  EXPECT_EQ(logOf([] { dspSChar(7, 'c'), dspEChar(); }), "DPX: Font has been tidied (deftext/dspSChar)\n");
  EXPECT_EQ(logOf([] { dspSFont(8, {}, 0, 0, 0, 7.5, 0); }),
            "DPX: Warning - bad font inter character gap 7.500000, set to 5.0 (deftext/dspSFont)\n");
  EXPECT_EQ(logOf([] { dspKFont(7), dspSetText(7, 9, 0, DSP_LEFT, false, DSP_SOFTWARE_TEXT); }),
            "DPX: WARNING - Font does not exist (manager/getfont)\n"
            "DPX: WARNING - Font does not exist (deftext/dspSetText)\n");
  EXPECT_EQ(widthOf(dspBxText("a").box), 8);
}

}  // namespace
}  // namespace kavit::display
