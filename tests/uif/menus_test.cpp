/*
 * Opens menus from a bar, as pop-ups and as option lists, and checks which action hears a choice
 * and that the window looks afterwards as it did before. The fixture writes a menu file, makes
 * instance 7 of it and hangs that in the top bar, with an action at the root that hears whatever
 * no nearer action has answered. Tests aim at rows by number through click and moveTo, find open
 * menus with panes(), oldest first, and compare pictures taken before and after. Because the view
 * of a menu exists only while it is open, panes() is asked again after each step that may open or
 * close one.
 */
#include <string>
#include <vector>

#include "screen/keys.h"
#include "uif/menus/menu_tree.h"

#include "menu_window.h"

namespace kavit {
namespace {

constexpr UIFmenuId_t MENU = 7;
constexpr char HEADER[] = "--VOMARUIFMENURES-- V1.0\n";
// The first number after a label tells whether the item is enabled, and the last is the character
// of its control key: 111 is o and 83 is S. Inner brackets hold the items of a submenu.
constexpr char MENUS[] = R"(
[ 100 Bar 1 0 0 0
  [ 110 File 1 0 0 0
    [ 111 Open 1 0 0 111 ]
    [ 112 "Save as" 0 0 0 83 ]
    [ 113 --- 1 0 0 0 ]
    [ 114 Export 1 0 0 0 [ 115 Drills 1 0 0 0 ] [ 116 Copper 1 0 0 0 ] ] ]
  [ 119 --- 1 0 0 0 ]
  [ 120 View 1 0 0 0 [ 121 Grid 1 1 1 0 ] [ 122 Vias 1 0 0 0 ] ]
  [ 130 Stop 1 0 0 0 ] ]
)";

class Menus : public menu_window_t {
 protected:
  // The order matters: the instance is made from the file, the bar from the instance, and the view
  // of the bar can be found only once the bar is there.
  void SetUp() override {
    menu_window_t::SetUp();
    ASSERT_EQ(useFile(std::string(HEADER) + MENUS), UIF_OK);
    ASSERT_EQ(UIFcreateMenuInst(MENU, 100), UIF_OK);
    ASSERT_EQ(UIFsetTopBar(MENU, 100, WINDOW), UIF_OK);
    UIFsetMenuAction(MENU, 100, noting("bar"));
    bar = viewports(UIFrecordClass::topBar).at(0);
  }

  int useFile(const std::string& text) {
    folder.write("menus", text);
    return UIFsetMenuResourceFile(folder.file("menus"));
  }
  // Answers 1, so that no older or outer action hears the same choice. A "?" in the note betrays a
  // wrong window or menu.
  UIFaction_t noting(const std::string& name) {
    return [=, this](int window, int menu, int item) {
      notes += name + (window == WINDOW && menu == MENU ? " " : "? ") + std::to_string(item) + ";";
      return 1;
    };
  }
  static std::vector<view_id> panes() { return viewports(UIFrecordClass::menu); }
  // Ends an enabled line with | and a disabled one with #. The node must exist, as it is
  // dereferenced unchecked.
  static std::string lines(UIFresourceId_t resId, UIFmenuId_t menuId = MENU) {
    std::string all;
    for (const wgt_menu_entry_t& line : uif::menuLines(*uif::UIFfindMenuNode(menuId, resId)))
      all += line.text + (line.enabled ? "|" : "#");
    return all;
  }
  // Control is held on the screen itself around the tap, and settling at the end lets the chosen
  // action run before the caller looks.
  void typeWithControl(int key) {
    user.screen.keyDown(screen::KEY_CONTROL);
    user.tap(key);
    user.screen.keyUp(screen::KEY_CONTROL);
    user.settle();
  }

  // Its entries are File 0, View 1 and Stop 2: the separator 119 gets no number here, whereas in
  // an open menu a separator does count as a row.
  view_id bar = 0;
};

TEST_F(Menus, AreReadFromTheFileOrRefused) {
  // Control keys line up behind the longest label, and the separator is as wide as the lines, 14
  // characters. It counts as disabled although the file says 1.
  EXPECT_EQ(lines(110), "Open    Ctrl+o|Save as Ctrl+S#--------------#Export|");
  EXPECT_EQ(lines(120), "\3 Grid|  Vias|");
  EXPECT_EQ(UIFcreateMenuInst(MENU, 100), UIF_MENU_EXISTS);
  EXPECT_EQ(UIFfreeMenuResource(100), UIF_OK);
  // Item 114 can still be made into an instance after the resource 100 around it has been freed.
  EXPECT_EQ(UIFcreateMenuInst(8, 114), UIF_OK);
  EXPECT_EQ(lines(114, 8), "Drills|Copper|");
  // Another version in the header is refused with the same result as a missing file.
  EXPECT_EQ(useFile("--VOMARUIFMENURES-- V2.0"), UIF_FILE_NOT_FOUND);

  const std::pair<const char*, int> cases[] = {
      {"[ 1 Other 1 0 0 0 ]", UIF_UNKNOWN_RESOURCE_ID},
      {"[ x Other 1 0 0 0 ]", UIF_BAD_RESOURCE_FILE},
      {"[ 2 Short 1 0 ]", UIF_BAD_RESOURCE_FILE},
      {"[ 2 Open 1 0 0 0 [ 3 Item 1 0 0 0 ]", UIF_BAD_RESOURCE_FILE},
      {"[ 2 Stray 1 0 0 0 word ]", UIF_BAD_RESOURCE_FILE},
  };
  // Resource 2 is asked for each time. The first text is sound but holds only 1; the others have a
  // bad number, too few numbers, a missing bracket or a stray word.
  for (const auto& [text, error] : cases) {
    useFile(HEADER + std::string(text));
    EXPECT_EQ(UIFcreateMenuInst(9, 2), error) << text;
  }
}

TEST_F(Menus, ItemsAreAddedChangedAndDeleted) {
  UIFcreateMenuInst(8, 114);
  UIFaddMenuItem(MENU, 114, 1, "first", 0, UIF_ADD_FIRST);
  // The last argument names the item to follow, so "third" comes after Drills. An unknown one,
  // such as 999 below, puts the item at the end.
  UIFaddMenuItem(MENU, 114, 2, "third", 0, 115);
  // UIF_NONE stands for all instances, so "last" appears in both 7 and 8.
  UIFaddMenuItem(UIF_NONE, 114, 3, "last", 0, 999);
  UIFsetMenuItemEnabled(UIF_NONE, 116, false);
  UIFdeleteMenuItem(8, 115);
  EXPECT_EQ(lines(114), "first|Drills|third|Copper#last|");
  EXPECT_EQ(lines(114, 8), "Copper#last|");
  // Disabling File disables the items below it too, two levels down.
  UIFsetMenuItemEnabled(MENU, 110, false);
  EXPECT_EQ(lines(114), "first#Drills#third#Copper#last#");
  EXPECT_EQ(UIFsetMenuItem(8, 115, "gone"), UIF_MENU_NOT_FOUND);
}

TEST_F(Menus, ADoubleClickOnAnEntryIsNoClickOnTheWindowBehind) {
  UIFsetWindowAction(WINDOW, UIF_MOUSE_DOWN | UIF_CLICK, noting("window"));
  click(bar, 0);
  click(panes().at(0), 0);
  // Pressed on the screen directly, so that it comes as the second press of a double click. The
  // menu has closed by then, and the window behind must not take the press for its own.
  user.screen.press();
  user.release();
  EXPECT_EQ(heard(), "bar 111;");
  user.press();
  user.release();
  EXPECT_NE(heard(), "") << "but the next one is";

  click(bar, 0);
  click(panes().at(0), 0);
  heard();
  // After this pause the press is no longer part of a double click, so the window hears it.
  user.screen.advanceClock(300);
  user.press();
  user.release();
  EXPECT_NE(heard(), "") << "and one that takes its time";
}

TEST_F(Menus, TwoClicksChooseAndLeaveTheWindowAsItWas) {
  UIFmessage(WINDOW, "Ready");
  const screen::surface_t before = picture();
  const int updatesBefore = updates;
  click(bar, 0);
  ASSERT_EQ(panes().size(), 1u);
  click(panes()[0], 3);
  ASSERT_EQ(panes().size(), 2u);
  moveTo(panes()[1], 1);
  keepPicture("cascade", picture());
  EXPECT_EQ(heard(), "");
  click(panes()[1], 1);

  EXPECT_EQ(heard(), "bar 116;");
  EXPECT_TRUE(panes().empty());
  EXPECT_TRUE(picture() == before);
  // The pixels under the menus are put back without asking the window to draw itself.
  EXPECT_EQ(updates, updatesBefore) << "a menu must not cost a redraw of the board";
}

TEST_F(Menus, AShortMessageReplacesALongOne) {
  UIFmessage(WINDOW, "Ready");
  const screen::surface_t before = picture();
  // The long text must be wiped entirely, or its tail would remain beside the short one.
  UIFmessage(WINDOW, "Routing the last of many nets");
  EXPECT_FALSE(picture() == before);
  UIFmessage(WINDOW, "Ready");
  EXPECT_TRUE(picture() == before);
}

TEST_F(Menus, ADragRunsAlongTheBarAndIntoASubMenuThatOpensAfterAPause) {
  UIFsetMenuAction(MENU, 114, noting("export"));
  moveTo(bar, 1);
  user.press();
  moveTo(bar, 0);
  ASSERT_EQ(panes().size(), 1u);
  // A submenu does not open as soon as the pointer reaches its row; it takes a pause, here 250.
  moveTo(panes()[0], 3);
  EXPECT_EQ(panes().size(), 1u);
  user.wait(250);
  ASSERT_EQ(panes().size(), 2u);
  moveTo(panes()[1], 0);
  user.release();
  // The action at 114 is nearer to item 115 than the one at the root and answers first.
  EXPECT_EQ(heard(), "export 115;");
}

TEST_F(Menus, WhatChoosesNothingClosesThem) {
  const screen::surface_t before = picture();
  const auto expectClosed = [&](const char* how) {
    EXPECT_TRUE(panes().empty()) << how;
    EXPECT_EQ(heard(), "") << how;
    EXPECT_TRUE(picture() == before) << how;
  };
  for (const int row : {1, 2}) {
    click(bar, 0);
    click(panes().at(0), row);
    expectClosed("a disabled item or a separator");
  }
  moveTo(bar, 0);
  user.press();
  moveToEmptySpace();
  user.release();
  expectClosed("a release elsewhere");
  UIFsetWindowAction(WINDOW, UIF_MOUSE_DOWN | UIF_CLICK | UIF_START_DRAG | UIF_END_DRAG, [this] {
    notes += "window;";
    return 1;
  });
  // The press is held for 400, long enough for a drag, once in place and once with a move of 300.
  // The window hears none of it, as the press only closes the menu.
  for (const coord_t dragged : {0, 300}) {
    click(bar, 0);
    moveToEmptySpace();
    user.press();
    user.wait(400);
    user.move(viewportOf(WINDOW), {950 - dragged, 50});
    user.release();
    expectClosed("a press elsewhere, which does nothing else");
  }
  // Shows that the window's action does work when no menu is open: one line for the press and one
  // for the click.
  user.click(viewportOf(WINDOW), {950, 50});
  EXPECT_EQ(heard(), "window;window;");
  click(bar, 0);
  click(panes().at(0), 0, screen::button_t::right);
  expectClosed("the right button");

  click(bar, 2);
  // The notes are emptied first, because expectClosed accepts none.
  EXPECT_EQ(std::exchange(notes, ""), "bar 130;");
  expectClosed("an entry of the bar without a menu");
}

TEST_F(Menus, ControlKeysChooseEnabledItemsAndTellOfOthers) {
  UIFsetDisabledKeyAction(
      [this](UIFresourceId_t item) { notes += "disabled " + std::to_string(item) + ";"; });
  UIFsetMenuAction(MENU, 111, noting("older"));
  UIFsetMenuAction(MENU, 111, noting("newer"));
  moveToEmptySpace();
  typeWithControl('O');
  typeWithControl('S');
  // Removes the newer of the two actions, so the older one hears the next choice.
  UIFdeleteMenuAction(MENU, 111);
  click(bar, 1);
  // Control+O chooses an item of File although the menu of View is open, and closes that menu.
  typeWithControl('O');
  EXPECT_EQ(heard(), "newer 111;disabled 112;older 111;");
  EXPECT_TRUE(panes().empty());
}

TEST_F(Menus, AnOpenOneFollowsWhatItsActionsDo) {
  const screen::surface_t before = picture();
  UIFsetMenuAction(MENU, 121,
                   [] { return UIFaddMenuItem(MENU, 120, 123, "A much longer item", 0, UIF_ADD_LAST), 1; });
  click(bar, 1);
  // The middle button leaves the menu open after the choice, so the row that the action adds
  // appears at once as row 2.
  click(panes().at(0), 0, screen::button_t::middle);
  ASSERT_EQ(panes().size(), 1u) << "the item is deferable";
  click(panes()[0], 2);
  EXPECT_EQ(heard(), "bar 123;");
  EXPECT_TRUE(picture() == before);

  // From here on, opening a submenu is told to the actions as well: "bar 110;" comes from opening
  // File, and opening Export runs the action that frees the whole menu.
  UIFmenuHierarchyEvents(true);
  UIFsetMenuAction(MENU, 114, [] { return UIFfreeMenu(MENU), 1; });
  click(bar, 0);
  click(panes().at(0), 3);
  EXPECT_EQ(heard(), "bar 110;");
  EXPECT_TRUE(panes().empty());
  EXPECT_EQ(dtlFindDialog(bar)->entryCount, 1) << "only the message is left";
}

TEST_F(Menus, ComeBackAfterTheWindowIsRedrawn) {
  click(bar, 0);
  click(panes().at(0), 3);
  const int updatesBefore = updates;
  // The resize makes the window draw itself again, and both menus must then be back and usable.
  user.resize(bar, 600, 400);
  user.settle();
  EXPECT_GT(updates, updatesBefore);
  ASSERT_EQ(panes().size(), 2u);
  click(panes()[1], 0);
  EXPECT_EQ(heard(), "bar 115;");
}

TEST_F(Menus, AnUpdateUnderAnOpenOneShowsWhenThatHasGone) {
  UIFsetWindowAction(WINDOW, UIF_UPDATE, [] {
    UIFsetColour(WINDOW, 3);
    return UIFdrawRectangle(WINDOW, {{0, 1000}, {1000, 0}}, true);
  });
  click(bar, 0);
  // The window draws while the menu covers part of it. If the old pixels were put back on closing,
  // the picture would differ from that of the second update.
  UIFupdateWindow(WINDOW);
  user.settle();
  ASSERT_EQ(panes().size(), 1u);
  click(panes()[0], 0);
  EXPECT_EQ(heard(), "bar 111;");
  const screen::surface_t after = picture();
  UIFupdateWindow(WINDOW);
  user.settle();
  EXPECT_TRUE(picture() == after);
}

TEST_F(Menus, ALongPopUpScrollsWhileThePointerRestsOnItsArrow) {
  for (int item = 1000; item < 1060; ++item)
    UIFaddMenuItem(MENU, 120, item, "Net " + std::to_string(item), 0, UIF_ADD_LAST);
  ASSERT_EQ(UIFpopUpMenu(MENU, 120, WINDOW, {500, 500}, UIF_NONE), UIF_OK);
  const view_id pane = panes().at(0);
  const int lastRow = dtlFindDialog(pane)->entryCount - 1;
  moveTo(pane, lastRow);
  // Resting on the last row scrolls to the end, where that row holds the last item, 1059, instead
  // of an arrow.
  user.wait(3000);
  moveTo(pane, 3);
  click(pane, lastRow);
  EXPECT_EQ(heard(), "bar 1059;");
}

TEST_F(Menus, ALongPopUpScrollsByKeys) {
  for (int item = 1000; item < 1060; ++item) UIFaddMenuItem(MENU, 120, item, "Net", 0, UIF_ADD_LAST);
  ASSERT_EQ(UIFpopUpMenu(MENU, 120, WINDOW, {500, 500}, UIF_NONE), UIF_OK);
  moveTo(panes().at(0), 3);
  // Two pages down and one up. Grid and Vias come first in the list, so 1006 is its ninth item.
  for (const int key : {screen::KEY_PAGE_DOWN, screen::KEY_PAGE_DOWN, screen::KEY_PAGE_UP}) user.tap(key);
  click(panes().at(0), 3);
  EXPECT_EQ(heard(), "bar 1006;");
}

TEST_F(Menus, ThePressThatPopsOneUpGoesOnIntoIt) {
  UIFsetWindowAction(WINDOW, UIF_MOUSE_DOWN, [](int, int x, int y) {
    // Opens the menu while the button is still down; that same press then chooses with its
    // release.
    return UIFpopUpMenu(MENU, 114, WINDOW, {x, y}, UIF_NONE), 1;
  });
  user.move(viewportOf(WINDOW), {300, 700});
  user.press();
  moveTo(panes().at(0), 1);
  user.release();
  EXPECT_EQ(heard(), "bar 116;");
}

TEST_F(Menus, AModalPopUpWaitsUntilItsCancelFunctionAgrees) {
  int asked = 0;
  // Queued because the modal call waits. Each step needs the menu still open, which it is as long
  // as the cancel function has answered false.
  for (int time = 0; time < 3; ++time) user.then([&] { click(panes().at(0), 0, screen::button_t::right); });
  EXPECT_EQ(UIFpopUpModalMenu(MENU, 120, WINDOW, {500, 500}, 122, true, [&] { return ++asked == 3; }),
            UIF_OK);
  EXPECT_EQ(asked, 3);
  EXPECT_TRUE(panes().empty());
}

TEST_F(Menus, AnOptionListShowsItsEntriesAndTakesTheChosenOne) {
  constexpr int DIALOGUE = 5, LIST = 51;
  constexpr uint32_t USABLE = UIF_FLAG_ENABLED | UIF_FLAG_VISIBLE;
  const auto entry = [](int id, const char* text, uint32_t flags) {
    return UIFdlgRes_t{.id = id, .type = UIF_ITEM_LIST_ENTRY, .label = text, .colour = -1, .flags = flags};
  };
  // "inch" is visible but not enabled, so choosing it changes nothing and calls no action.
  const UIFdlgRes_t column{.id = 52,
                           .type = UIF_ITEM_LIST_COLUMN,
                           .rect = {{20, 170}, {160, 148}},
                           .flags = USABLE,
                           .children = {entry(53, "mm", USABLE | UIF_FLAG_SELECTED),
                                        entry(54, "inch", UIF_FLAG_VISIBLE), entry(55, "thou", USABLE)}};
  const UIFdlgRes_t list{.id = LIST,
                         .type = UIF_ITEM_LIST,
                         .rect = column.rect,
                         .flags = USABLE | UIF_FLAG_OPTION_LIST,
                         .children = {column}};
  UIFcreateDialogueInst(DIALOGUE, {.id = 50,
                                   .rect = {{700, 100}, {900, 290}},
                                   .label = "Units",
                                   .flags = UIF_FLAG_ENABLED,
                                   .children = {list}});
  UIFsetDialogueItemAction(DIALOGUE, LIST,
                           [&](int, int item) { return notes += std::to_string(item) + ";", 1; });
  UIFdisplayDialogue(DIALOGUE, false, nullptr);
  user.settle();
  const view_id dialogue = viewports(UIFrecordClass::dialogue).at(0);
  const screen::surface_t before = picture(dialogue);
  const auto menus = [] { return viewports(UIFrecordClass::optionMenu); };

  click(dialogue, LIST);
  keepPicture("option_list", picture(dialogue));
  click(menus().at(0), 1);
  EXPECT_EQ(heard(), "");
  EXPECT_TRUE(picture(dialogue) == before);
  moveTo(dialogue, LIST);
  user.press();
  moveTo(menus().at(0), 2);
  user.release();
  EXPECT_EQ(heard(), "55;");
  EXPECT_FALSE(picture(dialogue) == before);

  click(dialogue, LIST);
  // Closing the dialogue must take its open list along.
  UIFcloseDialogue(DIALOGUE);
  user.settle();
  EXPECT_TRUE(menus().empty());
}

}  // namespace
}  // namespace kavit
