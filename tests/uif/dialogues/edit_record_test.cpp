/*
 * Feeds key codes one by one into edit records and checks the text, cursor and view that result,
 * with no window involved. Each test loads a text first, which puts the cursor behind its last
 * character, and then calls applyKey, so the expected values count from the end of the text.
 */
#include "uif/dialogues/edit_record.h"

#include <gtest/gtest.h>

#include "uif/input/editing_keys.h"

namespace kavit::uif {
namespace {

TEST(EditRecord, KeysMoveTheCursorAndKeepItInSight) {
  // Thirty letters in ten columns start with the cursor at 30 and column 20 first. A pan key
  // shifts both by five, half the width: 30 and 20 become 25 and 15. Eight steps left end at 22
  // with column 19 first, so the view has moved although 22 was still in sight from 20.
  const struct {
    std::initializer_list<uint8_t> keys;
    int cursor, firstVisible;
  } cases[] = {
      {{}, 30, 20},
      {{'x'}, 31, 21},
      {{key::deleteBackward}, 29, 19},
      {{UIF_KEY_PAN_LEFT}, 25, 15},
      {{key::home, key::left}, 0, 0},
      {{key::home, UIF_KEY_PAN_RIGHT}, 5, 5},
      {{key::home, key::end, key::right}, 30, 20},
      {{key::left, key::left, key::left, key::left, key::left, key::left, key::left, key::left}, 22, 19},
  };
  for (const auto& [keys, cursor, firstVisible] : cases) {
    UIFeditRecord_t edit{.visibleColumns = 10};
    edit.load(std::string(30, 'a'), true);
    for (const uint8_t code : keys) edit.applyKey(code);
    EXPECT_EQ(std::pair(edit.cursor, edit.firstVisible), std::pair(cursor, firstVisible));
  }
}

TEST(EditRecord, TypingReplacesASelectedTextAndCursorKeysKeepIt) {
  // A first x replaces the selected "ab" and y then goes behind it. A cursor key only drops the
  // selection, so left and x give "axb", and after home the delete key takes just the a.
  const struct {
    std::initializer_list<uint8_t> keys;
    const char* text;
  } cases[] = {{{'x', 'y'}, "xy"},
               {{key::deleteBackward}, ""},
               {{key::deleteForward, 'x'}, "x"},
               {{key::left, 'x'}, "axb"},
               {{key::home, key::deleteForward, 'x'}, "xb"}};
  for (const auto& [keys, text] : cases) {
    // The selection set here outlasts load, otherwise x would be appended to "ab".
    UIFeditRecord_t edit{.visibleColumns = 10, .selected = true};
    edit.load("ab", true);
    for (const uint8_t code : keys) edit.applyKey(code);
    EXPECT_EQ(edit.text(), text);
  }
}

TEST(EditRecord, AFullFieldRefusesACharacterButCountsAsChanged) {
  // load itself takes 2000 characters without cutting them; the limit shows when one more is
  // typed.
  for (const int length : {MAX_FIELD_LENGTH, 2000}) {
    UIFeditRecord_t edit;
    edit.load(std::string(length, 'a'), false);
    edit.applyKey('b');
    EXPECT_EQ(edit.text(), std::string(length, 'a'));
    EXPECT_TRUE(edit.changed);
  }
}

TEST(EditRecord, ALetterBeyondAsciiIsOneStepAndOneColumn) {
  UIFeditRecord_t edit{.visibleColumns = 10};
  // Five letters in seven bytes of UTF-8. Deleting in front of the e has to take both bytes of the
  // letter before it, or the text would end in half a character.
  edit.load("Gr\u00F6\u00DFe", true);
  EXPECT_EQ(edit.cursorColumn(), 5);
  edit.applyKey(key::left);
  edit.applyKey(key::deleteBackward);
  EXPECT_EQ(edit.text(), "Gr\u00F6e");
  EXPECT_EQ(edit.cursorColumn(), 3);
}

TEST(EditRecord, UpAndDownKeepTheColumnWhereTheLineHasIt) {
  UIFeditRecord_t edit{.visibleColumns = 10};
  // The cursor starts in column 4 of the second line. Up finds two letters there and stops behind
  // them, X moves it to column 3, and down keeps that 3, so Y lands between e and f.
  edit.load("ab\ncdef", false);
  edit.applyKey(key::up);
  edit.applyKey('X');
  edit.applyKey(key::down);
  edit.applyKey('Y');
  EXPECT_EQ(edit.text(), "abX\ncdeYf");
}

}  // namespace
}  // namespace kavit::uif
