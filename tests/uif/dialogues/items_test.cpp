// Resources, items and lists of dialogues that are not displayed.
#include <algorithm>
#include <gtest/gtest.h>

#include "support/scratch_directory.h"
#include "uif/dialogues.h"
#include "uif/dialogues/item.h"
#include "uif/dialogues/resources.h"
#include "uif/resources/resource_file.h"

namespace kavit {
namespace {

constexpr UIFdialogueId_t D = 7;
constexpr UIFresourceId_t WHOLE = 100;
using ids_t = std::vector<UIFresourceId_t>;

// A block of a resource file.
std::string item(int id, int type, uint32_t flags = 10, const std::string& rules = "",
                 const std::string& children = "") {
  // Each item gets the same place, top left 0 100 and bottom right 200 0, and the widths expected
  // of lists and scroll bars are counted from it. Children are blocks made by this same function,
  // so calls nest as the items do.
  return "[ " + std::to_string(id) + " " + std::to_string(type) + " 0 100 200 0 \"item " +
         std::to_string(id) + "\" 7 0 " + std::to_string(flags) + " -32767 [ " + rules + " ] " + children +
         " ] ";
}

// Builds a dialogue from resource text by create or createList and looks at it through the calls
// an application uses, without a display.
class DialogueItems : public testing::Test {
 protected:
  // Dialogue, loaded resources and open files are not members and would meet the next test under
  // the same ids. The body runs before directory_ is destroyed, so the files are closed while
  // their directory still exists.
  ~DialogueItems() override {
    UIFfreeDialogue(D);
    uif::forgetDialogueResources();
    uif::closeResourceFiles();
  }

  // May be called repeatedly in one test. Instance and resource are freed first, because an
  // existing D would be refused with UIF_DIALOGUE_EXISTS; on the first call there is nothing to
  // free and the results are ignored. The outcome of the creation is returned, so that tests can
  // expect an error.
  int create(const std::string& items) {
    UIFfreeDialogue(D);
    UIFfreeDialogueResource(WHOLE);
    // Dialogue 99 stands in the same file and stays intact whatever the items of WHOLE are.
    directory_.write("d.dlg", "--VOMARUIFDIALOGUERES-- V2.0\n" + item(99, 1) + item(WHOLE, 1, 0, "", items));
    EXPECT_EQ(UIFsetDialogueResourceFile(directory_.file("d.dlg")), UIF_OK);
    return UIFcreateDialogueInst(D, WHOLE);
  }
  // Columns 2 and 3 of list 1, with the entries 20 to 22 and 30 to 32.
  void createList(uint32_t listFlags, uint32_t columnFlags) {
    const std::string columns = item(2, 9, 10 | columnFlags) + item(3, 9, 10 | columnFlags);
    ASSERT_EQ(create(item(1, 8, 10 | listFlags, "", columns)), UIF_OK);
    // The tens digit names the column: 31 / 10 is 3. Rows thus pair 20 with 30, 21 with 31 and 22
    // with 32.
    for (const int id : {20, 30, 21, 31, 22, 32})
      ASSERT_EQ(UIFaddItemToList(D, id / 10, id, std::to_string(id)), UIF_OK);
  }
  // Starts from UIF_NONE and hands each id found back in to get the next, until UIF_NONE comes out
  // again. With another function for next, the same loop walks just the selected items.
  static ids_t walk(UIFresourceId_t parent, decltype(UIFgetNextSubItem) next = UIFgetNextSubItem) {
    ids_t ids;
    for (UIFresourceId_t id = UIF_NONE; next(D, parent, id, id) == UIF_OK && id != UIF_NONE;)
      ids.push_back(id);
    return ids;
  }
  // The item must exist, as the result of the search is dereferenced unchecked.
  static bool has(UIFresourceId_t resId, uint32_t flags) { return uif::UIFfindItem(D, resId)->has(flags); }

  scratch_directory_t directory_;
};

TEST_F(DialogueItems, ComeInFileOrderWithGraphicsLastAndAScrollBarBehindEachList) {
  ASSERT_EQ(
      create(item(1, 2) + item(2, 11) + item(3, 8) + item(4, 12) + item(5, 8, 10 | UIF_FLAG_OPTION_LIST)),
      UIF_OK);
  const ids_t ids = walk(WHOLE);
  // Must hold before ids[2] is read. That is the scroll bar of list 3, whose id the file does not
  // give, so it is taken from the walk itself.
  ASSERT_EQ(ids.size(), 6u);
  EXPECT_EQ(ids, (ids_t{1, 3, ids[2], 5, 2, 4}));
  UIFrect_t list, bar, option;
  UIFgetItemDimensions(D, 3, list);
  UIFgetItemDimensions(D, ids[2], bar);
  UIFgetItemDimensions(D, 5, option);
  // The bar takes 17 of the 200 from its list, which leaves 183; an option list has no bar and
  // keeps its full width.
  EXPECT_EQ(list.botR.x, 183);
  EXPECT_EQ(bar, (UIFrect_t{{183, 100}, {200, 0}}));
  EXPECT_EQ(option.botR.x, 200);
}

TEST_F(DialogueItems, ABrokenResourceLeavesNothingLoaded) {
  // In turn: a radio button outside a group, an entry placed in a list without a column, an
  // unknown type, a rule of two numbers instead of three, and a block with only three coordinates.
  const std::pair<std::string, int> cases[] = {
      {item(1, 6), UIF_INCORRECT_ITEM_TYPE},
      {item(1, 8, 10, "", item(2, 10)), UIF_INCORRECT_ITEM_TYPE},
      {item(1, 14), UIF_INCORRECT_ITEM_TYPE},
      {item(1, 2, 10, "[ 32 2 ]"), UIF_BAD_RESOURCE_FILE},
      {"[ 1 2 0 0 0 label 7 0 10 -32767 [ ] ]", UIF_BAD_RESOURCE_FILE},
  };
  for (const auto& [items, error] : cases) {
    EXPECT_EQ(create(items), error) << items;
    // Not found means that nothing stayed behind from the failed load.
    EXPECT_EQ(UIFfreeDialogueResource(WHOLE), UIF_DIALOGUE_NOT_FOUND);
  }
  EXPECT_EQ(UIFcreateDialogueInst(D, 12345), UIF_BAD_RESOURCE_FILE);
  // The file last written has a broken WHOLE, and yet 99 loads from it.
  EXPECT_EQ(UIFcreateDialogueInst(D, 99), UIF_OK);
  EXPECT_EQ(UIFcreateDialogueInst(D, 99), UIF_DIALOGUE_EXISTS);
}

TEST_F(DialogueItems, OneRadioButtonOfAGroupIsSelected) {
  // The file marks both 3 and 4 as selected; the first of them wins. The group itself cannot be
  // selected.
  ASSERT_EQ(create(item(1, 5, 10, "", item(2, 6) + item(3, 6, 42) + item(4, 6, 42))), UIF_OK);
  EXPECT_EQ(walk(1, UIFgetNextSelectedSubItem), ids_t{3});
  EXPECT_EQ(UIFsetItemSelected(D, 2, true), UIF_OK);
  EXPECT_EQ(walk(1, UIFgetNextSelectedSubItem), ids_t{2});
  EXPECT_EQ(UIFsetItemSelected(D, 1, true), UIF_BAD_OP);
}

TEST_F(DialogueItems, RulesMergeAndFireEvenFromAPlainIconButDoNotRunForEver) {
  // Two rules of item 1 share trigger and target, and both take effect on item 2, which starts
  // with no flags. The rule for 55, an item that does not exist, does not hinder loading.
  ASSERT_EQ(create(item(1, 3, 10, "[ 32 2 2 ] [ 32 2 8 ] [ 64 2 4 ] [ 32 55 2 ]") + item(2, 2, 0) +
                   item(3, 2, 10, "[ 16 4 16 ]") + item(4, 2, 10, "[ 16 3 16 ]")),
            UIF_OK);
  UIFsetItemSelected(D, 1, true);
  // The icon does not stay selected, but its rules have run.
  EXPECT_FALSE(has(1, UIF_FLAG_SELECTED));
  EXPECT_TRUE(has(2, UIF_FLAG_ENABLED | UIF_FLAG_VISIBLE));
  UIFsetItemSelected(D, 1, false);
  EXPECT_FALSE(has(2, UIF_FLAG_ENABLED));
  // Items 3 and 4 hide each other, so hiding 3 hides 4, whose rule points back to 3. The call has
  // to return all the same.
  EXPECT_EQ(UIFsetItemVisible(D, 3, false), UIF_OK);
  EXPECT_FALSE(has(4, UIF_FLAG_VISIBLE));
}

TEST_F(DialogueItems, TheFlagsOfListAndColumnSayWhatASelectionReplaces) {
  // A flag of the list outranks that of the column, and single outranks multiple. Without flags,
  // selecting 32 clears the whole list; with a flag on the columns, it leaves column 2 alone. By
  // row, 32 brings 22 along.
  const struct {
    uint32_t list, column;
    ids_t first, second;
  } cases[] = {
      {0, 0, {}, {32}},
      {UIF_FLAG_SINGLE_SELECT | UIF_FLAG_MULTIPLE_SELECT, UIF_FLAG_MULTIPLE_SELECT, {}, {32}},
      {UIF_FLAG_MULTIPLE_SELECT, UIF_FLAG_SINGLE_SELECT, {20, 21}, {32}},
      {0, UIF_FLAG_SINGLE_SELECT, {21}, {32}},
      {0, UIF_FLAG_MULTIPLE_SELECT, {20, 21}, {32}},
      {UIF_FLAG_SELECT_BY_ROW, 0, {22}, {32}},
  };
  for (const auto& [list, column, first, second] : cases) {
    createList(list, column);
    for (const int id : {20, 21, 32}) UIFsetItemSelected(D, id, true);
    EXPECT_EQ(walk(2, UIFgetNextSelectedSubItem), first) << list << " " << column;
    EXPECT_EQ(walk(3, UIFgetNextSelectedSubItem), second) << list << " " << column;
    // Deselecting the list deselects its entries.
    UIFsetItemSelected(D, 1, false);
    EXPECT_EQ(walk(3, UIFgetNextSelectedSubItem), ids_t{});
  }
}

TEST_F(DialogueItems, EntriesAreFoundAfterOthersHaveGone) {
  createList(0, 0);
  EXPECT_EQ(UIFdeleteItemFromList(D, 3, 30), UIF_OK);
  EXPECT_EQ(UIFdeleteItemFromList(D, 3, 30), UIF_NOT_FOUND);
  int row = -1, column = -1;
  EXPECT_EQ(UIFgetListItemPos(D, 32, row, column), UIF_OK);
  // Positions close up and count from zero: 32 was in row 2 and is now in row 1 of the second
  // column. Row 2 of that column is then empty, though column 2 still has three entries.
  EXPECT_EQ(std::pair(row, column), std::pair(1, 1));
  UIFresourceId_t id = UIF_NONE;
  EXPECT_EQ(UIFgetListItemResId(D, 1, 2, 1, id), UIF_NOT_FOUND);
  EXPECT_EQ(UIFgetDlgParent(D, 32, id), UIF_OK);
  EXPECT_EQ(id, 3);
  // Only a whole list can be cleared, not a single column.
  EXPECT_EQ(UIFclearList(D, 2), UIF_BAD_OP);
  EXPECT_EQ(UIFclearList(D, 1), UIF_OK);
  EXPECT_EQ(walk(2), ids_t{});
  EXPECT_EQ(UIFsetItemValue(D, 20, "gone"), UIF_DIALOGUE_NOT_FOUND);
}

TEST_F(DialogueItems, AnOptionListCannotLoseItsSelection) {
  ASSERT_EQ(create(item(1, 8, 10 | UIF_FLAG_OPTION_LIST, "",
                        item(2, 9, 10, "", item(3, 10, 42) + item(4, 10, 42)))),
            UIF_OK);
  EXPECT_EQ(UIFsetItemSelected(D, 3, false), UIF_BAD_OP);
  EXPECT_EQ(walk(2, UIFgetNextSelectedSubItem), ids_t{3});
}

TEST(WrapText, BreaksAtTheLastBlankThatFits) {
  // The blank at a break is replaced: "1 3 5" would be cut inside 5678, so the line ends after 3.
  // A word longer than the width is cut at five. A written backslash and n become a blank and a
  // line break, and that blank may exceed the width.
  const std::pair<std::string, std::string> cases[] = {
      {"", ""},
      {"12345 789", "12345\n789"},
      {"12 45 789", "12 45\n789"},
      {"1 3 5678 1", "1 3\n5678\n1"},
      {"a\\nb\nc", "a \nb\nc"},
      {"12345\\nb", "12345 \nb"},
      {"123456789012", "12345\n67890\n12"},
  };
  // Copies, because the text is wrapped in place.
  for (auto [text, wrapped] : cases) {
    EXPECT_EQ(UIFwrapText(text, 5), 1 + std::ranges::count(wrapped, '\n'));
    EXPECT_EQ(text, wrapped);
  }
}

}  // namespace
}  // namespace kavit
