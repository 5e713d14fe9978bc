/*
 * Checks buttons, icons, labels and tables by the pictures they leave and by what a pick at a
 * point finds. The button-like widgets are listed once as families with their create and set
 * functions, so that one test body can run over all of them. Label texts, icon pictures and cell
 * contents are asked for through callbacks, which have to be set before the widgets are drawn. A
 * change made in place is compared with a full redraw or an earlier picture, so that anything not
 * painted over is found.
 */
#include <functional>
#include <string>
#include <vector>

#include "device/drawing/bitmaps.h"

#include "widget_window.h"

namespace kavit {
namespace {

using enum wgt_item_state_t;

// One kind of widget with all that a test needs to drive it. The name also serves as its text,
// pickKind is the part that a pick on it must report, and states lists the states it is tested in.
struct family_t {
  std::string name;
  std::function<void(const wgt_item_desc_t&)> create;
  void (*setState)(view_id, int, wgt_item_state_t);
  void (*setPickable)(view_id, int, bool);
  wgt_part_kind_t pickKind;
  std::vector<wgt_item_state_t> states;
};

std::vector<family_t> families() {
  const std::vector<wgt_item_state_t> three{normal, selected, disabled},
      four{normal, selected, disabled, disabledSelected};
  // Makes a create function for a push button with one flag set, the one the pointer to member
  // selects. The description is taken by value, so that of the caller stays as it was.
  const auto button = [](bool wgt_item_desc_t::*variant) {
    return [variant](wgt_item_desc_t desc) {
      desc.*variant = true;
      wgtCreatePushButton(desc);
    };
  };
  // Brings labels, which are created from separate arguments, to the same form as the others. The
  // text of the description is not passed on; a label gets its text from the callback.
  const auto label = [](const wgt_item_desc_t& d) {
    wgtCreateLabelButton(d.view, d.item, d.box, d.state, true);
  };
  return {
      {"Button", wgtCreatePushButton, wgtSetPushButtonState, wgtSetPushButtonPickable, wgt_part::background,
       three},
      {"Default", button(&wgt_item_desc_t::isDefault), wgtSetPushButtonState, wgtSetPushButtonPickable,
       wgt_part::defaultBackground, three},
      {"Option", button(&wgt_item_desc_t::indicator), wgtSetPushButtonState, wgtSetPushButtonPickable,
       wgt_part::background, three},
      {"Check", wgtCreateCheckBox, wgtSetCheckBoxState, wgtSetCheckBoxPickable, wgt_part::checkPick, four},
      {"Radio", wgtCreateRadioButton, wgtSetRadioButtonState, wgtSetRadioButtonPickable, wgt_part::radioPick,
       four},
      {"Toggle", wgtCreateIconToggle, wgtSetIconToggleState, wgtSetIconPickable, wgt_part::background, four},
      {"Palette", wgtCreatePaletteIcon, wgtSetPaletteIconState, wgtSetIconPickable, wgt_part::background,
       four},
      {"Field",
       label,
       wgtSetLabelButtonState,
       wgtSetLabelButtonPickable,
       wgt_part::background,
       {normal, disabled}},
  };
}

// Gives the widgets a text and a picture to ask for.
int answerCallbacks() {
  std::vector<std::string> rows(16, "F00F");
  rows[0] = rows[1] = rows[14] = rows[15] = "FFFF";
  // The icon callback keeps a copy of this number, and it is returned too, because callers put it
  // into the item description.
  const int bitmap = vddDefineBitmap(16, 16, 0, 0, rows);
  wgtSetIconBitmapCallback([bitmap](view_id, int) { return wgt_icon_look_t{bitmap, wgtColours().text}; });
  wgtSetLabelCallback([](view_id, int) { return wgt_label_t{.text = "Type gy", .threeD = true}; });
  return bitmap;
}

wgt_item_desc_t descAt(view_id view, int item, point_t corner, const std::string& text, int bitmap) {
  return {.view = view,
          .item = item,
          .anchor = {corner.x + 7, corner.y + 17},
          .text = text,
          .bitmap = bitmap,
          .box = {corner, {corner.x + 100, corner.y + 24}}};
}

TEST(Widgets, EachOnTheSheetIsPickedByItsOwnName) {
  for (const wgt_gui_style_t style : ALL_STYLES) {
    widget_window_t window(style);
    const int bitmap = answerCallbacks();
    std::vector<dtl_pick_t> items;
    // Each family gets a row of its own, 42 below the one before. As y grows upwards, the rows
    // start from the height of the window and count down.
    coord_t y = window.HEIGHT;
    for (const family_t& family : families()) {
      point_t corner{15, y -= 42};
      for (const wgt_item_state_t state : family.states) {
        // The numbers run from 0 to 26 over the 27 pairs of family and state. They stay below the
        // 100 to 103 of the table and the bars, so no two items share one.
        items.push_back({static_cast<int>(items.size()), family.pickKind});
        wgt_item_desc_t desc = descAt(window.view, items.back().item, corner, family.name, bitmap);
        desc.state = state;
        family.create(desc);
        corner.x += 115;
      }
    }
    // Rows 0 to 3 take the two flags through their four combinations, and row 4 is the one with a
    // marker of its own.
    const auto cell = [](int row, int column) {
      return dtl_cell_content_t{row * 2 + column, "Cell gy" + std::to_string(row), row == 1 || row == 3,
                                row == 2 || row == 3, colidx_t(row == 4 ? 1 : -1)};
    };
    dtlCreateTable(window.view, 100, {{{480, 220}, {680, 400}}, {100, 100}, cell});
    wgtAddScrollBarData(window.view, 101, {{{681, 220}, {698, 400}}, true, {50, 330}});
    wgtAddScrollBarData(window.view, 102, {{{480, 170}, {698, 187}}, false, {70, 560}});
    wgtAddScrollBarData(window.view, 103, {{{480, 130}, {698, 147}}, false, {20, 900}});
    wgtSetScrollPartPressed(window.view, 103, wgt_part::rightArrow, true);
    keepPicture("widgets_" + std::to_string(int(style)), window.redrawn());

    for (const wgt_part_kind_t kind :
         {wgt_part::upArrow, wgt_part::downArrow, wgt_part::slider, wgt_part::troughBelow})
      items.push_back({101, kind});
    for (const wgt_part_kind_t kind : {wgt_part::leftArrow, wgt_part::rightArrow, wgt_part::troughRight})
      items.push_back({102, kind});
    // For a table the kind of a pick is the value of the cell: 5 = 2 * 2 + 1 is row 2, column 1.
    items.push_back({100, 5});
    for (const dtl_pick_t& item : items)
      EXPECT_EQ(dtlPickResource(window.view, middleOf(dtlGetPartBox(window.view, item.item, item.kind))),
                item)
          << "style " << int(style) << ", item " << item.item << ", kind " << item.kind;
    EXPECT_FALSE(dtlPickResource(window.view, {600, 40}));
  }
}

// Nothing is erased between states, so each look must cover the others; and hiding must leave nothing.
TEST(Widgets, StatesAndHidingLeaveNoTrace) {
  std::vector<family_t> all = families();
  all.push_back(*std::ranges::find(all, "Radio", &family_t::name));
  all.back().name.clear();  // without a text
  for (const wgt_gui_style_t style : ALL_STYLES)
    for (const family_t& family : all) {
      SCOPED_TRACE(family.name + " in style " + std::to_string(int(style)));
      widget_window_t window(style, 200, 100);
      const screen::surface_t empty = window.picture();
      family.create(descAt(window.view, 1, {20, 30}, family.name, answerCallbacks()));
      EXPECT_TRUE(window.picture() == empty) << "building draws nothing";
      const screen::surface_t first = window.redrawn();

      for (const wgt_item_state_t state : family.states) {
        family.setState(window.view, 1, state);
        // The copy without a text is not asked to look different in its other states, but it still
        // has to return to its first look.
        if (!family.name.empty()) {
          EXPECT_EQ(window.picture() == first, state == normal) << int(state);
        }
        // Going back after every state paints each look over the normal one and the normal one
        // over each look.
        family.setState(window.view, 1, normal);
        EXPECT_EQ(difference(window.picture(), first), box_t{}) << int(state);
      }
      wgtSetItemVisible(window.view, 1, false);
      EXPECT_EQ(difference(window.picture(), empty), box_t{});
      // Setting a state while the widget is hidden must not bring it back.
      family.setState(window.view, 1, normal);
      EXPECT_TRUE(window.redrawn() == empty);
      wgtSetItemVisible(window.view, 1, true);
      EXPECT_TRUE(window.picture() == first);
    }
}

TEST(Widgets, OnlyPickablePartsArePickedTopmostFirst) {
  for (const family_t& family : families()) {
    SCOPED_TRACE(family.name);
    widget_window_t window;
    const int bitmap = answerCallbacks();
    // Two equal widgets in the same place, where the later one lies on top.
    for (const int item : {1, 2}) family.create(descAt(window.view, item, {20, 30}, family.name, bitmap));
    const point_t point = middleOf(dtlGetItemBox(window.view, 1));
    // Gives 0 when nothing is picked, which is why the items are numbered from 1.
    const auto picked = [&] { return dtlPickResource(window.view, point).value_or(dtl_pick_t{}).item; };

    EXPECT_EQ(picked(), 2);
    // Item 2 can be picked already, and after one more true a single false is enough to let the
    // pick through to item 1. So the calls set a flag and are not counted.
    family.setPickable(window.view, 2, true);
    family.setPickable(window.view, 2, false);
    EXPECT_EQ(picked(), 1);
    family.setPickable(window.view, 2, true);
    EXPECT_EQ(picked(), 2);
    wgtDeleteItem(window.view, 2);
    EXPECT_EQ(picked(), 1);
    wgtDeleteItem(window.view, 1);
    EXPECT_EQ(picked(), 0);
  }
}

TEST(Widgets, ALabelThatShrinksOrGrowsLeavesNothingBehind) {
  widget_window_t window;
  const screen::surface_t empty = window.picture();
  std::string text;
  wgtSetLabelCallback([&](view_id, int) { return wgt_label_t{.point = {10, 20}, .text = text}; });
  wgtCreateLabelButton(window.view, 1, {{10, 17}, {10, 32}}, normal, true);
  for (const char* next : {"a rather long text", "short", "longer again"}) {
    // The callback reads this variable by reference, so the new text must be there before the
    // move, which draws it and takes its width for the box.
    text = next;
    wgtMoveLabelButton(window.view, 1, {{10, 17}, {10 + wgtTextExtent(text).width, 32}});
    const screen::surface_t moved = window.picture();
    EXPECT_FALSE(moved == empty);
    EXPECT_TRUE(moved == window.redrawn()) << text;
  }
  wgtSetItemVisible(window.view, 1, false);
  EXPECT_TRUE(window.picture() == empty);
}

TEST(Widgets, AnIconButtonShowsWhatWasPaintedIntoItsViewport) {
  widget_window_t window;
  const screen::surface_t empty = window.picture();
  ASSERT_NE(wgtCreateIconViewport("picture", 7, 20), NO_VIEW);
  dspColor(3);
  dspRfill({0, 0}, {19, 19});
  wgtSaveIconViewport(7);
  // The painting went into the viewport of the icon, so the window has to be selected again.
  dspSelVp(window.view);
  wgtCreateIconButton({.view = window.view, .item = 1, .anchor = {50, 100}}, 7);
  // The anchor is the upper left corner: 20 pixels from (50, 100) reach right to 50 + 19 = 69 and
  // down to 100 - 19 = 81.
  EXPECT_EQ(difference(window.redrawn(), empty), (box_t{{50, 81}, {69, 100}}));
  EXPECT_TRUE(dtlPickResource(window.view, {60, 90}));
  wgtDestroyIconViewport(7);
}

// A list of numbered rows in 20 columns, of which a table shows 40.
struct long_list_t {
  static constexpr int ITEM = 1, ROWS = 40, COLUMNS = 20;

  // The callback holds this, so a list has to stay where it was built. A value follows the place
  // in the table and the text follows top: with top at 5, row 0 reads 5 but still has the values 0
  // to 19.
  long_list_t() {
    dtlCreateTable(
        window.view, ITEM,
        {{{10, 10}, {1010, 11 + ROWS * 16}}, std::vector<coord_t>(COLUMNS, 50), [this](int row, int column) {
           ++asked;
           return dtl_cell_content_t{row * COLUMNS + column, prefix + std::to_string(top + row)};
         }});
    // Whatever was asked while the table was built does not count.
    asked = 0;
  }

  widget_window_t window{wgt_gui_style_t::windows, 1020, 680};
  std::string prefix;
  int top = 0, asked = 0;
};

TEST(Table, RefreshesOneCellAtATime) {
  long_list_t list;
  const view_id view = list.window.view;
  ASSERT_EQ(dtlTableRowCount(view, list.ITEM), list.ROWS);
  // Row 33, column 17 gives 33 * 20 + 17 = 677, the value by which the calls for boxes, selection
  // and picks name the cell.
  const int value = 33 * list.COLUMNS + 17;
  const box_t cell = dtlGetPartBox(view, list.ITEM, value);
  const screen::surface_t before = list.window.redrawn();

  list.prefix = "x";
  dtlRedrawTableRows(view, list.ITEM, 33, 17);
  EXPECT_EQ(list.asked, 1);
  EXPECT_TRUE(liesIn(difference(list.window.picture(), before), cell));
  dtlSetCellSelected(view, list.ITEM, value, true);
  EXPECT_EQ(difference(list.window.picture(), before), cell);
  EXPECT_EQ(dtlPickResource(view, middleOf(cell)), (dtl_pick_t{list.ITEM, value}));
  EXPECT_EQ(dtlCellCharCapacity(view, list.ITEM, value), 5);
  // The values end at 799, so 800 is the first that names no cell.
  EXPECT_EQ(dtlCellCharCapacity(view, list.ITEM, list.ROWS * list.COLUMNS), -1);
}

TEST(Table, AMarkInTheGroundsColourStaysEmpty) {
  // Each call has a window of its own and differs in the marker alone, so any difference between
  // two pictures comes from it.
  const auto shownWith = [](colidx_t marker) {
    const widget_window_t window;
    dtlCreateTable(window.view, 1, {{{10, 10}, {110, 60}}, {100}, [=](int row, int) {
                                      return dtl_cell_content_t{
                                          .value = row, .text = "Via", .marker = marker};
                                    }});
    return window.redrawn();
  };
  EXPECT_TRUE(shownWith(0) == shownWith(wgtColours().windowText));
  EXPECT_FALSE(shownWith(0) == shownWith(7));
}

TEST(Table, ScrollingAsksOnlyForTheRowsThatComeIn) {
  long_list_t list;
  list.window.redrawn();
  // Rows to scroll by, and rows that must be asked for: 7 rows cost 7 * 20 = 140 cells, 39 leave a
  // single row to keep, and 0 asks for all 40 again.
  for (const auto& [rows, fetched] : {std::pair{1, 1}, {7, 7}, {-3, 3}, {39, 39}, {40, 40}, {0, 40}}) {
    // The list moves first, because the table asks for the incoming rows during the scroll and has
    // to get their new texts.
    list.top += rows;
    list.asked = 0;
    dtlScrollTable(list.window.view, list.ITEM, rows);
    EXPECT_EQ(list.asked, fetched * list.COLUMNS) << rows;
    const screen::surface_t scrolled = list.window.picture();
    EXPECT_TRUE(scrolled == list.window.redrawn()) << rows;
    // This asks for every row afresh. If the picture stays the same, the rows that were only
    // shifted show what the list holds now.
    dtlScrollTable(list.window.view, list.ITEM, 0);
    EXPECT_TRUE(scrolled == list.window.picture()) << rows;
  }
}

}  // namespace
}  // namespace kavit
