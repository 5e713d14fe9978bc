// A view without a window: one pixel is one cell.
#include "uif/text/view.h"

#include <gtest/gtest.h>

#include "uif/input/editing_keys.h"

namespace kavit::uif {
namespace {

struct editor_t {
  explicit editor_t(std::string_view contents) {
    textInsert(text, contents);
    tvOnMove(view, 0, 0);
  }
  static int y(int line) { return -line; }

  void click(int line, int column, int time = 0) { tvOnClick(view, column - 1, y(line), false, time); }
  void drag(text_position_t from, text_position_t to) {
    tvOnStartDrag(view, from.column - 1, y(from.line));
    tvOnEndDrag(view, to.column - 1, y(to.line));
  }
  bool press(std::initializer_list<uint8_t> keys) {
    bool accepted = true;
    // The &= does not stop at a refused key, so the rest are still pressed; the result is true
    // only if the view took them all.
    for (const uint8_t code : keys) accepted &= tvOnKey(view, code, clipboard);
    return accepted;
  }
  std::string selection() const {
    return view.regions.empty() ? "" : textGetRange(text, view.regions.back().range);
  }
  // With a | at the cursor.
  std::string shown() const {
    // The mark goes into a copy and so never reaches the edited text. Overwriting is turned off
    // there, or the mark would replace the character at the cursor.
    text_store_t marked = text;
    marked.overwrite = false;
    textSetPosition(marked, view.cursor());
    textInsert(marked, "|");
    const std::string contents = textFileContents(marked, false);
    return contents.substr(0, contents.size() - 1);
  }

  text_store_t text, clipboard;
  // The view points into this same object, so a copied editor_t would go on editing the text of
  // the first.
  uiftext_view_t view{.text = &text, .editable = true, .rows = 6, .columns = 20};
};

TEST(TextView, KeysEditAtTheCursor) {
  const struct {
    text_position_t at;
    std::initializer_list<uint8_t> keys;
    const char* result;
  } cases[] = {
      {{1, 2}, {'X', key::enter}, "oX\n|ne\nt\two"},
      {{1, 2}, {key::overwrite, 'X'}, "oX|e\nt\two"},
      {{2, 1}, {key::deleteBackward}, "one|t\two"},
      {{2, 5}, {key::deleteBackward}, "one\nt|wo"},
      {{1, 4}, {key::deleteForward}, "one|t\two"},
      {{2, 2}, {key::right}, "one\nt\t|wo"},
      {{2, 5}, {key::left}, "one\nt|\two"},
      {{1, 1}, {key::end, '!', key::home, key::down}, "one!\n|t\two"},
      {{1, 1}, {key::deleteLine}, "|t\two"},
      {{1, 1}, {key::block, key::right, key::cut, key::end, key::paste}, "eon|\nt\two"},
      {{1, 1}, {UIF_KEY_ZOOM_IN, key::up, key::deleteBackward}, "|one\nt\two"},
  };
  // In the second line the tab fills columns 2 to 4: right goes from 2 to 5, and deleteBackward at
  // 5 removes the whole tab. The block takes both o and n, so pasting them at the end of the line
  // gives "eon".
  for (const auto& [at, keys, result] : cases) {
    editor_t editor("one\nt\two");
    editor.click(at.line, at.column);
    editor.press(keys);
    EXPECT_EQ(editor.shown(), result);
  }
}

TEST(TextView, AReadOnlyViewRefusesChangesButCopies) {
  editor_t editor("one\ntwo");
  editor.view.editable = false;
  editor.drag({1, 2}, {2, 1});
  EXPECT_FALSE(editor.press({key::cut}));
  // Keys that would delete something or break a line are accepted without effect, while copy still
  // fills the clipboard with the selection.
  EXPECT_TRUE(
      editor.press({key::copy, key::deleteBackward, key::deleteForward, key::enter, key::deleteLine}));
  EXPECT_FALSE(editor.press({'x'}));
  EXPECT_FALSE(editor.press({key::paste}));
  EXPECT_EQ(textFileContents(editor.text, false), "one\ntwo\n");
  EXPECT_EQ(textFileContents(editor.clipboard, false), "ne\nt\n");
}

TEST(TextView, ADragIncludesItsAnchorOnlyForwards) {
  const struct {
    text_position_t from, to;
    const char* selected;
  } cases[] = {
      {{1, 3}, {1, 7}, "34567"}, {{1, 7}, {1, 3}, "3456"}, {{1, 8}, {1, 15}, "89\n"},  {{1, 12}, {1, 15}, ""},
      {{1, 12}, {2, 2}, "ab"},   {{2, 1}, {1, 8}, "89\n"}, {{2, 9}, {1, 9}, "9\nabc"},
  };
  // Forwards from 3 to 7 gives 34567, backwards from 7 to 3 only 3456. A drag from the text past
  // the end of its line takes the newline; one that begins past the end does not.
  for (const auto& [from, to, selected] : cases) {
    editor_t editor("123456789\nabc\nsome longer line");
    editor.drag(from, to);
    EXPECT_EQ(editor.selection(), selected) << from.line << "," << from.column;
  }
}

TEST(TextView, TwoClicksTakeAWordAndAQuickThirdTheLine) {
  editor_t editor("a foo_bar2, b");
  tvOnDoubleClick(editor.view, 1, editor.y(1), 0);
  EXPECT_EQ(editor.selection(), "");
  // The double click comes at 100, so a third click at 160 is quick enough to take the line, and
  // one at 161 is a plain click that clears the selection.
  for (const auto& [pause, selected] : {std::pair{60, "a foo_bar2, b\n"}, {61, ""}}) {
    tvOnDoubleClick(editor.view, 5, editor.y(1), 100);
    EXPECT_EQ(editor.selection(), "foo_bar2");
    editor.click(1, 6, 100 + pause);
    EXPECT_EQ(editor.selection(), selected);
  }
}

TEST(TextView, CuttingTakesAllSelectionsInTheOrderTheyWereMade) {
  editor_t editor("abcdefgh");
  editor.drag({1, 2}, {1, 3});
  editor.drag({1, 7}, {1, 8});
  editor.drag({1, 5}, {1, 5});
  editor.press({key::cut});
  EXPECT_EQ(editor.shown(), "a|df");
  EXPECT_EQ(textFileContents(editor.clipboard, false), "bcghe\n");
}

TEST(TextView, TheViewFollowsTheCursorAndStopsAtTheEndsOfTheText) {
  editor_t editor("1\n2\n3\n4\n5\n6\n7\n8");
  editor.press({key::down, key::down, key::down, key::down, key::down, key::down});
  EXPECT_EQ(editor.view.first.line, 2);
  tvScrollBy(editor.view, 100, 100);
  EXPECT_EQ(editor.view.first, (text_position_t{3, 1}));
  tvScrollBy(editor.view, -100, 0);
  EXPECT_EQ(editor.view.first.line, 1);
}

}  // namespace
}  // namespace kavit::uif
