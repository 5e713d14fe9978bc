/*
 * Checks the text store by building it from a string, changing it at its position or over a range,
 * and comparing what textFileContents gives back. Lines and columns count from 1, both ends of a
 * range belong to it, and a column is a place on the screen, so a tab shifts whatever stands
 * behind it. textOf is the way in and leaves the position behind the last character; shown is the
 * way out and makes the colour codes readable.
 */
#include "uif/text/text_store.h"

#include <gtest/gtest.h>

namespace kavit::uif {
namespace {

text_store_t textOf(std::string_view bytes) {
  text_store_t text;
  textInsert(text, bytes);
  return text;
}

// Without the newline that ends the last line; a colour code shows as <n>.
std::string shown(const text_store_t& text) {
  std::string contents = textFileContents(text, true);
  contents.pop_back();
  // The replacement holds no code byte itself, so the loop ends. The byte behind the code is
  // printed as a number: index 2 becomes <2>, and index 10, though equal to a newline, becomes
  // <10>.
  for (size_t at; (at = contents.find(UIFTEXT_COLOUR)) != std::string::npos;)
    contents.replace(at, 2, "<" + std::to_string(contents[at + 1]) + ">");
  return contents;
}

TEST(TextStore, WritesAtThePositionInBothModes) {
  const struct {
    bool overwrite;
    text_position_t at;
    const char *bytes, *result;
    text_position_t after;
  } cases[] = {
      {false, {1, 2}, "XY", "aXYbc\ndef", {1, 4}},
      {true, {1, 2}, "XYZ", "aXYZ\ndef", {1, 5}},
      {false, {1, 2}, "X\n", "aX\nbc\ndef", {2, 1}},
      {true, {1, 2}, "X\n", "aX\ndef", {2, 1}},
      {false, {1, 6}, "X", "abc  X\ndef", {1, 7}},
      {false, {4, 2}, "X", "abc\ndef\n\n X", {4, 3}},
      {false, {2, 4}, "\n", "abc\ndef\n", {3, 1}},
      {false, {1, 2}, "\t", "a\tbc\ndef", {1, 5}},
      {true, {1, 2}, "\xC3\xB6\xE2\x82\xAC", "a\xC3\xB6\xE2\x82\xAC\ndef", {1, 4}},
      {false, {1, 2}, "\x1d\x02X", "a<2>Xbc\n<0>def", {1, 3}},
      {false,
       {2, 4},
       "\x1d\nX\x1d",
       "abc\ndef<10>X",
       {2, 5}},  // an index is no newline; a lone code is nothing
  };
  for (const auto& [overwrite, at, bytes, result, after] : cases) {
    text_store_t text = textOf("abc\ndef");
    text.overwrite = overwrite;
    textSetPosition(text, at);
    textInsert(text, bytes);
    EXPECT_EQ(shown(text), result);
    EXPECT_EQ(text.position, after) << result;
  }
}

TEST(TextStore, TabsReachTheirStopWhateverChangesBeforeThem) {
  text_store_t text = textOf("ab\tc");
  EXPECT_EQ(textCharacterAt(text, {1, 5}), 'c');
  // b moves to column 1 and the tab now fills columns 2 to 4 instead of 3 and 4, so c stays in
  // column 5.
  textDeleteRange(text, {{1, 1}, {1, 1}});
  EXPECT_EQ(textCharacterAt(text, {1, 5}), 'c');
  textSetTabWidth(text, 8);
  EXPECT_EQ(textCharacterAt(text, {1, 9}), 'c');
  EXPECT_EQ(textGetRange(text, {{1, 1}, {1, 9}}), "b\tc");
}

TEST(TextStore, DeletingRemovesOnlyTheLinesThatItEmpties) {
  const std::pair<text_range_t, const char*> cases[] = {
      {{{2, 1}, {2, UIFTEXT_END}}, "one\nthree\nfour"},
      {{{2, 2}, {2, UIFTEXT_END}}, "one\nt\nthree\nfour"},
      {{{2, 2}, {4, 2}}, "one\nt\nur"},
      {{{2, 1}, {3, 2}}, "one\nree\nfour"},
      {{{1, 1}, {4, UIFTEXT_END}}, ""},
  };
  for (const auto& [range, result] : cases) {
    text_store_t text = textOf("one\ntwo\nthree\nfour");
    textDeleteRange(text, range);
    EXPECT_EQ(shown(text), result);
  }
}

TEST(TextStore, ColoursStayWithTheirCharacters) {
  text_store_t text = textOf(
      "\x1d\x05"
      "abcd\nef");
  textSetRangeAttribute(text, {{1, 2}, {1, 3}}, UIFTEXT_COLOUR, 2);
  EXPECT_EQ(shown(text), "<5>a<2>bc<5>d\nef");
  // File contents end in a newline, so reading them back opens one more, empty line.
  EXPECT_EQ(shown(textOf(textFileContents(text, true))), shown(text) + "\n");
  EXPECT_EQ(textFileContents(text, false), "abcd\nef\n");

  text_store_t other = textOf("XY");
  textSetPosition(other, {1, 2});
  textInsertFragment(other, textCopyRange(text, {{1, 3}, {2, 1}}));
  EXPECT_EQ(shown(other), "X<2>c<5>d<0>\n<5>e<0>Y");
}

TEST(TextStore, AnAttributeGoesOnIntoLaterPrintsOnlyWhenAsked) {
  for (const bool onwards : {false, true}) {
    text_store_t text = textOf("ab");
    textSetRangeAttribute(text, {{1, 2}, {1, UIFTEXT_END}}, UIFTEXT_COLOUR, 2, onwards);
    textInsert(text, "c");
    EXPECT_EQ(shown(text), onwards ? "a<2>bc" : "a<2>b<0>c");
  }
}

TEST(TextStore, RangesMustLieInTheText) {
  const text_store_t text = textOf("abc\n\nde");
  EXPECT_TRUE(textCheckedRange(text, {2, 1}, {2, 1}));
  // An end line of UIFTEXT_END takes the last line whole; the column 1 given with it does not
  // count.
  EXPECT_EQ(textCheckedRange(text, {1, 3}, {UIFTEXT_END, 1})->end, (text_position_t{3, UIFTEXT_END}));
  for (const text_range_t range :
       {text_range_t{{1, 4}, {3, 1}}, {{0, 1}, {1, 1}}, {{1, 1}, {4, 1}}, {{1, 2}, {1, 1}}})
    EXPECT_FALSE(textCheckedRange(text, range.start, range.end));
}

}  // namespace
}  // namespace kavit::uif
