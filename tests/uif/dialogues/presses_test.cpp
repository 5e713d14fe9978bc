// Filling in a form with the pointer and the keys.
#include <algorithm>
#include <ctime>
#include <functional>

#include "runtime/failures/signals.h"
#include "uif/dialogues/list_store.h"
#include "uif/input/state_stack.h"

#include "form.h"

namespace kavit {
namespace {

using screen::button_t;

TEST_F(Form, IsFilledInAndReadBack) {
  addRows(40);
  display();
  // Goes to NAME without a click, as the field has the focus from the start. The seven keys give a
  // single text change, reported before the selection of CHECK that ends the typing.
  user.type("boarf\bd");
  click(CHECK);
  click(CAREFUL);
  // The second click on a selected radio button reports nothing.
  click(CAREFUL);
  // Tab leads on to SECRET, which takes the focus only because CHECK has been selected before.
  user.type("\tabc");
  click(OPTION);
  user.keepPicture("form_option", view());
  const view_id menu = viewportOf(UIFrecordClass::optionMenu);
  ASSERT_NE(menu, 0);
  const box_t rows = dtlGetDialogWindow(menu);
  // The menu has two entries, so a quarter of its height from the bottom is the middle of the
  // lower one, MILLIMETRES.
  user.click(menu, {widgets::centreOf(rows).x, rows.ll.y + widgets::heightOf(rows) / 4});
  click(WIDTH + 3);
  user.keepPicture("form", view());

  EXPECT_EQ(news(), (news_t{{NAME, UIF_TEXT_CHANGED},
                            {CHECK, UIF_ITEM_SELECTED},
                            {CAREFUL, UIF_ITEM_SELECTED},
                            {SECRET, UIF_ITEM_SELECTED},
                            {SECRET, UIF_TEXT_CHANGED},
                            {MILLIMETRES, UIF_ITEM_SELECTED},
                            {WIDTH + 3, UIF_ITEM_SELECTED}}));
  EXPECT_FALSE(takeStopRequest()) << "Tab has asked to interrupt";
  expectPictureIsFresh();
  // Closing keeps the dialogue and its values; they are read afterwards.
  UIFcloseDialogue(D);
  EXPECT_EQ(valueOf(D, NAME), "board");
  EXPECT_EQ(valueOf(D, SECRET), "abc");
  // The click on WIDTH + 3 has selected the whole row, NET + 3 with it. The plus signs promote the
  // enumerators, since a braced list in a loop needs one type for all its elements.
  for (const UIFresourceId_t id : {+CHECK, +CAREFUL, +MILLIMETRES, NET + 3})
    EXPECT_TRUE(isSelected(id)) << id;
  for (const UIFresourceId_t id : {FAST, MILS}) EXPECT_FALSE(isSelected(id)) << id;
}

TEST_F(Form, ChangesByTheProgramShowAtOnce) {
  addRows(40);
  display();
  UIFsetItemValue(D, LABEL, "Longer");
  // Shorter than the label before, whose rest must disappear.
  UIFsetItemValue(D, LABEL, "N");
  UIFsetItemValue(D, CHECK, "Short");
  UIFsetItemValue(D, NAME, "a text that is longer than its field");
  UIFsetItemValue(D, NET + 1, "Renamed");
  UIFsetItemSelected(D, MILLIMETRES, true);
  UIFsetItemSelected(D, NET + 2, true);
  UIFsetItemSelected(D, ICON, true);
  UIFsetItemEnabled(D, FAST, false);
  UIFsetItemVisible(D, OK, false);
  for (const bool visible : {false, true}) UIFsetItemVisible(D, LIST, visible);
  UIFsetListScrollPos(D, NET + 39);
  expectPictureIsFresh();
  // Changes made by calls are not reported to the action.
  EXPECT_EQ(news(), news_t{});
}

TEST_F(Form, AButtonFiresWhenItIsReleasedUnderThePointer) {
  display();
  // Pressed on one button and released on another, so neither fires.
  user.drag(view(), placeOf(D, OK), placeOf(D, CANCEL));
  EXPECT_EQ(news(), news_t{});
  user.move(view(), placeOf(D, ICON));
  user.press();
  // Leaving the icon with the button held and coming back keeps the press alive; the release
  // decides.
  user.move(view(), {150, 20});
  user.move(view(), placeOf(D, ICON));
  EXPECT_EQ(news(), news_t{});
  user.release();
  EXPECT_EQ(news(), (news_t{{ICON, UIF_ITEM_SELECTED}}));
  UIFsetItemEnabled(D, OK, false);
  click(OK);
  // A disabled default button ignores Return, unlike a hidden one.
  user.type("\n");
  EXPECT_EQ(news(), news_t{});
}

TEST_F(Form, ReturnPressesEvenAHiddenDefaultButtonAndEscapeAborts) {
  UIFsetItemVisible(D, OK, false);
  display();
  user.type("x\n");
  user.tap(screen::KEY_ESCAPE);
  // Return reports the pending text change before it presses OK. Escape is reported for the
  // dialogue as a whole.
  EXPECT_EQ(news(), (news_t{{NAME, UIF_TEXT_CHANGED}, {OK, UIF_ITEM_SELECTED}, {WHOLE, UIF_ABORT}}));
}

TEST_F(Form, APressPlacesTheCursorAndAFieldThatGoesPassesTheFocusOn) {
  UIFsetItemValue(D, NAME, "abcd");
  // The rule of CHECK is bypassed here, so that SECRET can take the focus later.
  UIFsetItemEnabled(D, SECRET, true);
  display();
  // Counted from 76 with 8 to a character, this is two pixels into the third letter, so the cursor
  // goes between b and c.
  user.click(view(), {76 + 2 * 8 + 2, placeOf(D, NAME).y});
  user.type("X");
  EXPECT_EQ(valueOf(D, NAME), "abXcd");
  click(NAME);
  // Five deletions empty "abXcd", as the click has put the cursor behind the text.
  user.type("\b\b\b\b\b");
  EXPECT_FALSE(uif::UIFfindItem(D, CANCEL)->isUsable()) << "the rule for an emptied field";
  UIFsetItemVisible(D, NAME, false);
  // NAME had the focus when it was hidden, so the keys now reach SECRET. F2 adds no character
  // between the two digits.
  for (const int code : {screen::KEY_PAD_0 + 1, +screen::KEY_F2, screen::KEY_PAD_0 + 6}) user.tap(code);
  EXPECT_EQ(valueOf(D, SECRET), "16");
}

TEST_F(Form, AnActionMayFreeItsDialogue) {
  // The dialogue goes away in the middle of handling the press, and the code that called the
  // action must not touch it afterwards. Each round creates it anew, with rows.
  for (const UIFresourceId_t pressed : {OK, CHECK, NAME, LIST}) {
    UIFfreeDialogue(D);
    UIFcreateDialogueInst(D, WHOLE);
    addRows(40);
    UIFsetDialogueItemAction(D, WHOLE, [] { return UIFfreeDialogue(D); });
    display();
    // Gives the click on NAME a changed text to report.
    if (pressed == NAME) user.type("x");
    click(pressed);
    EXPECT_EQ(view(), 0) << pressed;
  }
}

class FormList : public Form {
 protected:
  // Looked up at each call; the dialogue must exist and the reference lasts no longer than the
  // list.
  static const uif::list_record_t& list() { return *uif::UIFfindItem(D, LIST)->list; }
  // The bar is the rightmost 17 of the list, 463 to 480, so 471 is its middle. The arrows are met
  // 8 inside the top at 280 and the bottom at 60, and TROUGH_END lies 16 above the lower one.
  static constexpr point_t UP_ARROW{471, 272}, DOWN_ARROW{471, 68}, TROUGH_END{471, 84};
  // Computed at each call, since the slider moves as the list scrolls.
  static point_t slider() {
    return {UP_ARROW.x, static_cast<coord_t>(
                            uif::sliderTrackOf(*uif::UIFfindItem(D, list().scrollBarId)).slider.position)};
  }
};

TEST_F(FormList, TheMiddleButtonAddsRowsAndADoubleClickOpensOne) {
  addRows(5);
  display();
  click(NET);
  click(NET + 1, button_t::middle);
  click(NET + 2, button_t::middle);
  // A second middle click on a selected row takes it out again and leaves the others.
  click(NET + 1, button_t::middle);
  EXPECT_TRUE(isSelected(WIDTH) && !isSelected(NET + 1) && isSelected(NET + 2));
  // This call also empties the record, so the next comparison begins with the double click.
  EXPECT_EQ(news().back(), std::pair(NET + 1, UIF_ITEM_DESELECTED));
  user.doubleClick(view(), placeOf(D, NET + 4));
  EXPECT_EQ(news(), (news_t{{NET + 4, UIF_ITEM_SELECTED}, {NET + 4, UIF_ITEM_OPENED}}));
  EXPECT_FALSE(isSelected(NET));
}

TEST_F(FormList, AHundredThousandRowsFillQuicklyAndScrollByArrowTroughAndSlider) {
  display();
  // Processor time, so that waiting for other programs does not count.
  const std::clock_t start = std::clock();
  addRows(100000);
  EXPECT_LT(std::clock() - start,
            10 * CLOCKS_PER_SEC);  // with room for the sanitizers; a search for each row takes minutes

  // Already at the top, so nothing moves and nothing is reported.
  user.click(view(), UP_ARROW);
  EXPECT_EQ(news(), news_t{});
  user.click(view(), DOWN_ARROW);
  user.click(view(), TROUGH_END);
  // One row by the arrow and one page by the trough. The click on the slider that follows moves
  // nothing and adds no report.
  EXPECT_EQ(list().topRow, 1 + list().visibleRows);
  user.click(view(), slider());
  EXPECT_EQ(news(), (news_t{{LIST, UIF_LIST_SCROLLED}, {LIST, UIF_LIST_SCROLLED}}));
  // Released left of the bar and below the list: the slider keeps following and stops at the end,
  // where the last row is at the bottom.
  user.drag(view(), slider(), {400, 5});
  EXPECT_EQ(list().topRow, 100000 - list().visibleRows);
  click(NET + 99999);
  EXPECT_EQ(news(), (news_t{{LIST, UIF_LIST_SCROLLED}, {NET + 99999, UIF_ITEM_SELECTED}}));
  expectPictureIsFresh();

  UIFclearList(D, LIST);
  UIFrefreshList(D, LIST);
  // With no rows there is nothing to scroll, and the drag must not move the top row.
  user.drag(view(), slider(), TROUGH_END);
  EXPECT_EQ(list().topRow, 0);
}

TEST_F(FormList, AHeldArrowRepeatsAtAPaceAndTellsOnce) {
  addRows(1000);
  display();
  user.move(view(), DOWN_ARROW);
  user.press();
  user.wait(1300);
  user.release();
  const int reached = list().topRow;
  // About 32 rows in 1.3 seconds, with some room for timing. The whole hold counts as one scroll
  // in the report.
  EXPECT_NEAR(reached, 32, 5);
  user.wait(200);
  EXPECT_EQ(list().topRow, reached);
  EXPECT_EQ(news(), (news_t{{LIST, UIF_LIST_SCROLLED}}));
  expectPictureIsFresh();
}

TEST_F(FormList, ARowIsDraggedInFrontOfAnother) {
  addRows(4);
  display();
  const point_t behindLast{300, placeOf(D, NET + 3).y - 40};
  user.drag(view(), placeOf(D, NET), placeOf(D, NET + 1));
  user.drag(view(), placeOf(D, NET + 2), placeOf(D, NET));
  // Row 0 in front of row 1 changes nothing. Row 2 in front of row 0 gives 2 0 1 3, and row 1
  // behind the last gives 2 0 3 1. Hence two moves are reported for three drags.
  user.drag(view(), placeOf(D, NET + 1), behindLast);
  std::vector<int> order(4);
  // Reads the second column although the first was dragged: rows move as a whole.
  for (int row = 0; row < 4; ++row) UIFgetListItemResId(D, LIST, row, 1, order[row]);
  EXPECT_EQ(order, (std::vector{WIDTH + 2, WIDTH + 0, WIDTH + 3, WIDTH + 1}));
  EXPECT_EQ(std::ranges::count(news(), UIF_ENTRY_MOVED, &std::pair<int, int>::second), 2);
  expectPictureIsFresh();
}

TEST_F(FormList, ARefreshDuringADragLeavesNoOutlineBehind) {
  addRows(4);
  display();
  user.move(view(), placeOf(D, NET));
  user.press();
  user.move(view(), placeOf(D, NET + 2));
  // The outline of the drag is on the screen while the list is drawn anew.
  UIFrefreshList(D, LIST);
  user.release();
  expectPictureIsFresh();
}

TEST_F(FormList, ASecondButtonDuringADragStartsNoOther) {
  addRows(4);
  display();
  user.move(view(), placeOf(D, NET));
  user.press();
  user.move(view(), placeOf(D, NET + 2));
  user.press(screen::button_t::middle);
  user.move(view(), placeOf(D, NET + 3));
  user.release(screen::button_t::middle);
  user.release();
  // An ordinary drag afterwards must begin and end as usual, which leaves no drag state on the
  // stack.
  user.drag(view(), placeOf(D, NET), placeOf(D, NET + 2));
  EXPECT_FALSE(uif::isStatePushed(uif::state_t::listEntryDrag));
  expectPictureIsFresh();
}

TEST_F(FormList, TheApplicationMayKeepTheEntriesAndAskWhichAreInSight) {
  const auto entries = std::make_shared<uif::list_store_t>(2);
  // Only the first column is filled; row -1 appends, so entry NET + 51 is found in row 51.
  for (int row = 0; row < 100; ++row) entries->add({-1, 0}, {NET + row, "own"});
  ASSERT_EQ(UIFsetListCallbacks(D, LIST, entries), UIF_OK);
  UIFsetListScrollPos(D, NET + 50);
  display();
  click(NET + 51);
  // The list works on the shared store itself, so the click shows in the application's copy of the
  // pointer.
  EXPECT_TRUE(entries->getElement({51, 0})->selected);
  std::vector<UIFresourceId_t> inSight;
  for (UIFresourceId_t id = UIF_NONE;
       UIFgetNextDisplayedSubItem(D, NET_COLUMN, id, id) == UIF_OK && id != UIF_NONE;)
    inSight.push_back(id);
  ASSERT_EQ(std::ssize(inSight), list().visibleRows);
  EXPECT_EQ(inSight.front(), NET + 50);
}

TEST_F(FormList, EditableCellsAreTypedInLikeFields) {
  UIFsetDlgAttr(D, WIDTH_COLUMN, UIF_FLAG_EDITABLE);
  addRows(2);
  display();
  click(WIDTH);
  // The 0 goes behind the 4 of the first cell. Tab leads to the cell below, where 5 becomes 51,
  // and the next tab leaves the list for NAME.
  user.type("0\t1");
  user.keepPicture("form_cells", view());
  user.type("\t2");
  EXPECT_EQ(valueOf(D, WIDTH) + " " + valueOf(D, WIDTH + 1) + " " + valueOf(D, NAME), "40 51 2");
}

// Runs each test in four styles. The style is global, so it is set before the form is displayed,
// and the destructor puts windows back for the tests that follow.
class StyledForm : public FormList, public testing::WithParamInterface<wgt_gui_style_t> {
 protected:
  StyledForm() {
    wgtSetGuiStyle(GetParam());
    addRows(40);
    display();
  }
  ~StyledForm() override { wgtSetGuiStyle(wgt_gui_style_t::windows); }
  static view_id optionMenu() { return viewportOf(UIFrecordClass::optionMenu); }
};
INSTANTIATE_TEST_SUITE_P(, StyledForm,
                         testing::Values(wgt_gui_style_t::original, wgt_gui_style_t::openlook,
                                         wgt_gui_style_t::motif, wgt_gui_style_t::windows));

TEST_P(StyledForm, UseLeavesNoTraces) {
  user.type("a text that is longer than its field\b\b");
  // The second click on CHECK disables SECRET while that has the focus.
  for (const UIFresourceId_t id : {+CHECK, +CAREFUL, +SECRET, +CHECK, +OK, +ICON, NET + 2, NET + 1})
    click(id);
  user.click(view(), TROUGH_END);
  EXPECT_EQ(list().topRow, list().visibleRows);
  user.drag(view(), slider(), {400, 5});
  EXPECT_EQ(list().topRow, 40 - list().visibleRows);
  for (const bool enabled : {false, true})
    for (const UIFresourceId_t id : {OK, CHECK, FAST, LABEL, OPTION, LIST}) UIFsetItemEnabled(D, id, enabled);
  expectPictureIsFresh();
}

TEST_P(StyledForm, WhatChangesUnderAnOptionMenuShowsWhenThatHasGone) {
  const std::function<void()> changes[] = {
      [] { UIFsetItemEnabled(D, ICON, false); }, [] { UIFsetItemVisible(D, ICON, false); },
      [] { UIFsetItemSelected(D, MILLIMETRES, true); }, [] { UIFrequestRedraw(view()); }};
  // Makes the menu longer. Its entries take 999 to 997, below the ids of the list rows, and ICON
  // lies just beneath OPTION in the form.
  for (int row = 0; row < 3; ++row) UIFaddItemToList(D, OPTION + 1, NET - 1 - row, "More");
  for (const auto& change : changes) {
    SCOPED_TRACE(&change - changes);
    click(OPTION);
    change();
    user.settle();
    // The change must not close the menu; only Escape does.
    EXPECT_NE(optionMenu(), 0);
    user.tap(screen::KEY_ESCAPE);
    EXPECT_EQ(optionMenu(), 0);
    expectPictureIsFresh();
  }
}

TEST_F(Form, AnOpenOptionMenuFollowsARenamedEntry) {
  display();
  click(OPTION);
  const auto width = [] {
    return widgets::widthOf(dtlGetDialogWindow(viewportOf(UIFrecordClass::optionMenu)));
  };
  const coord_t before = width();
  // Renamed while the menu is open, which has to grow with its longest entry.
  UIFsetItemValue(D, MILLIMETRES, "Thousandths of a millimetre");
  user.settle();
  EXPECT_GT(width(), before);
}

}  // namespace
}  // namespace kavit
