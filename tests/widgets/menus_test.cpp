/*
 * Opens menus and a top bar in a window drawn in memory and checks them by what a point picks and
 * by comparing pixels. The first test needs no window, as it only computes layouts. The others
 * create a widget_window_t, install callbacks that supply the entries, build the bar or menu and
 * then scan, scroll or edit it. Pictures taken before and after show that a partial redraw equals
 * a full one and that a closed menu or a cleared highlight leaves no trace.
 */
#include <string>
#include <vector>

#include "widgets/look/bevels.h"
#include "widgets/menus/menu_layout.h"

#include "widget_window.h"

namespace kavit {
namespace {

using namespace wgt_menu_hit;
using enum wgt_menu_place_t::mode_t;

// Of 10 rows for 300 entries, the first and last hold arrows. Initial entry 150 gets row 5, so row
// 1 shows entry 146. Near the end the forward arrow goes: rows 1 to 9 show 291 to 299, which puts
// 294 in row 4. One pixel of parent height, 183 against 182, decides between 10 and 9 rows.
TEST(MenuLayout, ShowsTheInitialEntryInAsManyRowsAsFit) {
  struct case_t {
    wgt_menu_place_t::mode_t mode;
    int entries, initial, parentHeight, roomBelow;
    int rows, topRow, bottomRow, initialRow;
  };
  // With enough room below, atItem puts the initial entry right under the back arrow, in row 1.
  // With roomBelow 100 it ends up in row 5, as with atPoint.
  const case_t cases[] = {
      {atPoint, 5, 2, 400, 0, 5, 0, 4, 2},
      {atPoint, 300, 0, 5000, 0, 64, 0, forwardRow, 0},
      {atPoint, 300, 150, 183, 0, 10, backRow, forwardRow, 5},
      {atPoint, 300, 299, 183, 0, 10, backRow, 299, 9},
      {atPoint, 300, 294, 183, 0, 10, backRow, 299, 4},
      {atPoint, 300, 5, 182, 0, 9, backRow, forwardRow, 4},
      {atItem, 300, 150, 5000, 4000, 64, backRow, forwardRow, 1},
      {atItem, 300, 150, 183, 100, 10, backRow, forwardRow, 5},
      {atItem, 2, 1, 400, 40, 2, 0, 1, 1},
  };
  for (const case_t& each : cases) {
    // The pointer difference is the index of the case, which identifies it in a failure.
    SCOPED_TRACE(&each - cases);
    const auto layout = widgets::layOutMenu({.mode = each.mode,
                                             .entries = each.entries,
                                             .initial = each.initial,
                                             .textHeight = 15,
                                             .shownLimit = 256,
                                             .parentHeight = each.parentHeight,
                                             .roomBelow = each.roomBelow});
    ASSERT_TRUE(layout);
    EXPECT_EQ(layout->rows, each.rows);
    EXPECT_EQ(layout->entryAt(0), each.topRow);
    EXPECT_EQ(layout->entryAt(layout->rows - 1), each.bottomRow);
    EXPECT_EQ(layout->rowOf(each.initial), each.initialRow);
  }
  // Two entries do not fit a parent of 56, and the answer is no layout rather than a shorter one.
  EXPECT_FALSE(widgets::layOutMenu({.entries = 2, .textHeight = 15, .parentHeight = 56}));
}

// The entries are captured by value because the menu asks for them again after this call has
// returned, as on wgtRebuildMenu. EXPECT is used since ASSERT needs a function that returns void.
view_id openMenu(const widget_window_t& window, const wgt_menu_place_t& place,
                 std::vector<wgt_menu_entry_t> entries) {
  wgtSetMenuOptions({.cursorReturn = false});
  wgtSetMenuCallbacks({[entries](view_id) { return entries; }, [](view_id) { return -1; }});
  const view_id menu = wgtCreateMenuPane(window.view, place);
  EXPECT_TRUE(wgtBuildMenu(menu));
  return menu;
}

// Rows count as shown, so in a scrolled menu the row is not the number of the entry.
point_t onRow(view_id menu, int row) {
  return middleOf(dtlGetItemBox(menu, row));
}

TEST(MenuPane, ALongOneScrollsAndPicks) {
  for (const wgt_gui_style_t style : ALL_STYLES) {
    SCOPED_TRACE(int(style));
    widget_window_t window(style, 300, 200);
    wgtCreatePushButton(
        {.view = window.view, .item = 1, .text = "Under the menu", .box = {{10, 90}, {200, 120}}});
    // Holds the button that the menu will cover, which must be back once the menu is closed.
    const screen::surface_t before = window.redrawn();
    std::vector<wgt_menu_entry_t> entries;
    for (int entry = 0; entry < 30; ++entry)
      entries.push_back({"Signal " + std::to_string(entry), entry != 3});
    const view_id menu = openMenu(window, wgtPlaceMenuAtPoint(window.view, {40, 190}, -1), entries);
    const int last = dtlFindDialog(menu)->entryCount - 1;

    EXPECT_EQ(wgtPickMenuItem(menu, onRow(menu, 0)), 0);
    EXPECT_EQ(wgtPickMenuItem(menu, onRow(menu, 3)), nothing);
    // The middle of the last row is the arrow itself; x = 6 in the same row hits only the row
    // around it, which is a separate result.
    EXPECT_EQ(wgtPickMenuItem(menu, onRow(menu, last)), forwardArrow);
    EXPECT_EQ(wgtPickMenuItem(menu, {6, onRow(menu, last).y}), forwardRow);
    EXPECT_EQ(wgtPickMenuItem(menu, {-5, 5}), outside);
    EXPECT_EQ(wgtTrackMenu(menu, onRow(menu, 2)), 2);

    for (const auto scroll : {wgtScrollMenuForward, wgtScrollMenuBack}) {
      // 40 steps for 30 entries run past the end in both directions, so scrolling that can go no
      // further is checked too.
      for (int step = 0; step < 40; ++step) {
        scroll(menu);
        const screen::surface_t scrolled = window.picture();
        wgtMenuExposed(menu);
        ASSERT_EQ(difference(scrolled, window.picture()), box_t{}) << step;
        if (step == 2) keepPicture("long_menu_" + std::to_string(int(style)), scrolled);
      }
      EXPECT_EQ(wgtPickMenuItem(menu, onRow(menu, 0)), scroll == wgtScrollMenuBack ? 0 : backArrow);
      EXPECT_EQ(wgtPickMenuItem(menu, onRow(menu, last)), scroll == wgtScrollMenuBack ? forwardArrow : 29);
    }
    wgtCloseMenu(menu, false, true);
    EXPECT_EQ(difference(window.picture(), before), box_t{});
  }
}

TEST(TopBar, HighlightsEnabledEntriesAndHangsMenusBelowThem) {
  for (const wgt_gui_style_t style : ALL_STYLES) {
    SCOPED_TRACE(int(style));
    widget_window_t window(style, 400, 200);
    wgtSetTopBarPickDisabled(false);
    wgtSetTopBarCallback([](view_id) {
      return std::vector<wgt_menu_entry_t>{{"File"},
                                           {"Layers"},
                                           {"Route", false, true},
                                           {.text = "  message", .enabled = false, .isMessage = true}};
    });
    const view_id bar = wgtCreateTopBar(window.view);
    wgtRefreshTopBar(bar);
    const screen::surface_t plain = window.picture();

    EXPECT_EQ(wgtPickTopBarItem(bar, onRow(bar, 1)), 1);
    EXPECT_FALSE(wgtPickTopBarItem(bar, onRow(bar, 2)));
    // Entry 0 is scanned first so that moving to the disabled entry 2 has a highlight to remove.
    wgtScanTopbar(bar, onRow(bar, 0));
    wgtScanTopbar(bar, onRow(bar, 2));
    EXPECT_TRUE(window.picture() == plain);
    wgtScanTopbar(bar, onRow(bar, 1));
    const screen::surface_t highlighted = window.picture();
    EXPECT_FALSE(highlighted == plain);

    const view_id menu =
        openMenu(window, wgtPlaceMenuBelowTopBar(bar, 1),
                 {{"\3 Top   Ctrl+t"}, {"  Bottom"}, {"-----", false, true}, {"  Inner", false, true}});
    // Comparing with the highlighted picture keeps the bar entry out of the box, leaving the menu
    // alone. World y grows upwards and the top pixel is 199, so under a bar of 20 the menu starts
    // at 179.
    const box_t covered = difference(window.picture(), highlighted);
    EXPECT_EQ(covered.ll.x, dtlGetItemBox(bar, 1).ll.x);
    EXPECT_EQ(covered.ur.y, 199 - (style == wgt_gui_style_t::windows ? 20 : 30));
    wgtTrackMenu(menu, onRow(menu, 1));
    openMenu(window, wgtPlaceMenuBesideItem(menu, 1), {{"Copper"}, {"Legend"}});
    keepPicture("top_bar_" + std::to_string(int(style)), window.picture());
  }
}

TEST(TopBar, MarksWhereItsMessageIsCutAndShowsItWholeWhilePressed) {
  widget_window_t window(wgt_gui_style_t::windows, 400, 200);
  std::string message;
  // The message is captured by reference, so a new text shows at the next refresh without a new
  // callback.
  wgtSetTopBarCallback([&](view_id) {
    return std::vector<wgt_menu_entry_t>{{"File"}, {.text = message, .enabled = false, .isMessage = true}};
  });
  const view_id bar = wgtCreateTopBar(window.view);
  const auto filledWith = [&](char letter) {
    message.assign(129, letter);
    wgtRefreshTopBar(bar);
    return window.picture();
  };
  const screen::surface_t cut = filledWith('i');
  // Narrow and wide letters give the same pixels from x = 384 on, so no letters can stand there.
  EXPECT_LT(difference(filledWith('M'), cut).ur.x, 400 - 16) << "both end with dots";

  message = "Autoroute: 12 connections are open, 7 in fixed nets";
  wgtRefreshTopBar(bar);
  const screen::surface_t before = window.picture();
  wgtScanTopbar(bar, onRow(bar, 1));
  EXPECT_LT(difference(window.picture(), before).ll.x, dtlGetItemBox(bar, 1).ll.x);
  wgtClearTopBarHighlight(bar);
  EXPECT_TRUE(window.picture() == before);

  wgtScanTopbar(bar, onRow(bar, 1));
  // The text shrinks while the long one is shown whole. Resetting this one item must also repaint
  // the entry that the long text covered, or the full refresh below would differ.
  message = "Done";
  wgtResetTopBarItem(bar, 1);
  const screen::surface_t followed = window.picture();
  wgtRefreshTopBar(bar);
  EXPECT_TRUE(window.picture() == followed) << "the longer text covered an entry";
}

TEST(MenuPane, RowsAreHighlightedAndTakenOutOneByOne) {
  widget_window_t window(wgt_gui_style_t::motif, 300, 200);
  const view_id menu =
      openMenu(window, wgtPlaceMenuAtPoint(window.view, {40, 190}, -1), {{"Top"}, {"Bottom"}});
  const screen::surface_t plain = window.picture();
  wgtSetMenuEntryState(menu, 1, true);
  EXPECT_FALSE(window.picture() == plain);
  // With a flat bevel the entry looks plain although its state is still on, so the bevel is all
  // that marks it in this style.
  wgtBevels().menuEntry.on = wgt_bevel_t::flat;
  wgtMenuExposed(menu);
  EXPECT_TRUE(window.picture() == plain);

  // The point is kept because the row is about to be deleted. It still lies within the menu
  // afterwards, so it picks nothing rather than outside.
  const point_t second = onRow(menu, 1);
  wgtSetMenuEntryPickable(menu, 0, false);
  wgtDeleteMenuEntry(menu, 1);
  EXPECT_EQ(wgtPickMenuItem(menu, onRow(menu, 0)), nothing);
  EXPECT_EQ(wgtPickMenuItem(menu, second), nothing);
  // Rebuilding fetches the entries from the callback again, which brings back the deleted one.
  wgtRebuildMenu(menu);
  EXPECT_EQ(wgtPickMenuItem(menu, second), 1);
}

}  // namespace
}  // namespace kavit
