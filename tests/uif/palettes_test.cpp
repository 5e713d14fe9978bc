/*
 * Shows palettes of icons at the sides of a window and checks what a press selects, which action
 * hears it and how the window gives and regains its room. The fixture writes a resource file,
 * makes instance 3 of its palette 100 and sets an action for the whole palette, which hears the
 * presses that no group or icon answers itself. show() docks the palette and returns its view,
 * whose item numbers are the icon numbers; selection() reads the state back from the instance,
 * which outlives the display.
 */
#include <string>

#include "device/viewports/view_control.h"
#include "uif/palettes/icon_resources.h"

#include "menu_window.h"

namespace kavit {
namespace {

constexpr UIFpaletteId_t PALETTE = 3;

// Icons 1 to 7 in a radio group, a group that allows several, and a momentary one.
std::string iconFile() {
  std::string text = "--DEDORAREDURUDIV-- V1.0\n";
  for (int icon = 1; icon <= 7; ++icon) {
    text += "[ " + std::to_string(icon) + " 0 24 24";
    // Each icon is a frame with one more solid row at three times its number, so icon 2 has it at
    // row 6 and icon 7 at row 21, and no two look alike.
    for (int row = 0; row < 24; ++row) text += row % 23 == 0 || row == 3 * icon ? " FFFFFF" : " 800001";
    text += " ]\n";
  }
  // An icon has its number, whether it is selected and whether it is enabled, in round or square
  // brackets. Entries 101 to 105 are for the test of damaged resources: a missing icon, a missing
  // number, rows of the wrong length, too few rows and a negative width.
  return text + R"(
[ 100 2
  [ 10 0 0 ( 1 1 1 ) ( 2 0 1 ) ( 3 0 0 ) ]
  [ 20 1 0 [ 4 0 1 ] [ 5 0 1 ] ]
  [ 30 0 1 ( 6 0 1 ) ( 7 0 1 ) ] ]
[ 101 2 [ 10 0 0 ( 99 0 1 ) ] ]
[ 102 2 [ 10 0 0 ( 1 0 ) ] ]
[ 103 0 5 2 F FFFF ]
[ 104 0 8 3 FF FF ]
[ 105 0 -8 2 FF FF ]
)";
}

class Palettes : public menu_window_t {
 protected:
  void SetUp() override {
    menu_window_t::SetUp();
    // A palette docks only in a pane, which a window is once it has scroll bars.
    UIFaddScrollBars(WINDOW, UIFaction_t::standard(), UIFaction_t::standard(), nullptr, true);
    user.settle();
    folder.write("icons", iconFile());
    ASSERT_EQ(UIFsetIconResourceFile(folder.file("icons")), UIF_OK);
    ASSERT_EQ(UIFcreateIconInst(PALETTE, 100), UIF_OK);
    UIFsetPaletteAction(PALETTE, 100, noting("palette"));
  }

  view_id show(int position = UIF_PALETTE_LEFT) {
    EXPECT_EQ(UIFshowPalette(WINDOW, PALETTE, position), UIF_OK);
    user.settle();
    return viewports(UIFrecordClass::palette).at(0);
  }
  // Notes the icon and a code: 32 when it is pressed or selected, 64 when it is deselected, and 1
  // for the second press of a double click.
  UIFaction_t noting(const std::string& name) {
    return [=, this](int window, int palette, int icon, int code) {
      notes += name + (window == WINDOW && palette == PALETTE ? " " : "? ") + std::to_string(icon) + ":" +
               std::to_string(code) + ";";
      return 1;
    };
  }
  // Gives the selected icons in rising order, so "24" means 2 and 4.
  static std::string selection() {
    std::string icons;
    for (int icon = 1; icon <= 7; ++icon)
      if (bool selected = false; UIFgetIconSelected(PALETTE, icon, selected) == UIF_OK && selected)
        icons += std::to_string(icon);
    return icons;
  }
};

TEST_F(Palettes, DamagedResourcesMakeNoInstance) {
  // The order matters: 103 makes instance 50, and only then does the last case find that 50
  // exists. 102 is asked for twice and must be refused both times.
  const std::pair<int, int> cases[] = {{105, UIF_UNKNOWN_RESOURCE_ID},
                                       {104, UIF_UNKNOWN_RESOURCE_ID},
                                       {102, UIF_UNKNOWN_RESOURCE_ID},
                                       {102, UIF_UNKNOWN_RESOURCE_ID},
                                       {999, UIF_UNKNOWN_RESOURCE_ID},
                                       {101, UIF_NOT_FOUND},
                                       {103, UIF_OK},
                                       {1, UIF_ITEM_EXISTS}};
  for (const auto& [resId, result] : cases) EXPECT_EQ(UIFcreateIconInst(50, resId), result) << resId;
  // Five pixels fill two hex digits, so "F" is padded to F0 and "FFFF" cut to FF.
  EXPECT_EQ(std::get<uif::icon_bitmap_def_t>(*uif::uifFindIconResource(103)).rows,
            (std::vector<std::string>{"F0", "FF"}));
  // Instance 50 is a single icon, which cannot be shown as a palette.
  EXPECT_EQ(UIFshowPalette(WINDOW, 50, UIF_PALETTE_TOP), UIF_BAD_OP);
  EXPECT_EQ(UIFsetPaletteAction(PALETTE, 99, nullptr), UIF_NOT_FOUND);
}

TEST_F(Palettes, TheAlertsHaveTheirIconsFromTheStart) {
  // Resource 1 is sound, so it is the number of the instance that is refused.
  for (const int icon : {UIF_ERROR_ICON, UIF_WARNING_ICON, UIF_INFORMATION_ICON})
    EXPECT_EQ(UIFcreateIconInst(icon, 1), UIF_ITEM_EXISTS);
}

TEST_F(Palettes, AnIconIsVisibleWhenItEndsWithinTheWindow) {
  user.resize(viewportOf(WINDOW), 400, 160);
  // Is also false when the call fails, as it does for the unknown icon 99. The palette need not be
  // shown for the question.
  const auto isVisible = [](int icon, int side) {
    bool visible = false;
    return UIFisIconVisibleInPalette(WINDOW, PALETTE, icon, side, visible) == UIF_OK && visible;
  };
  EXPECT_TRUE(isVisible(4, UIF_PALETTE_LEFT));
  EXPECT_FALSE(isVisible(5, UIF_PALETTE_LEFT));
  EXPECT_TRUE(isVisible(7, UIF_PALETTE_TOP));
  EXPECT_FALSE(isVisible(99, UIF_PALETTE_TOP));
}

TEST_F(Palettes, PressesFollowTheRuleOfTheGroupAndReachTheNearestAction) {
  UIFsetPaletteAction(PALETTE, 20, noting("group"));
  UIFsetPaletteAction(PALETTE, 5, noting("icon"));
  const view_id pane = show();
  keepPicture("palette", picture());
  using enum screen::button_t;
  const struct {
    int icon;
    screen::button_t button;
    // The left button selects an icon and clears the others of its group, even where several are
    // allowed. The middle one adds or removes: 5 joins 4 as "245", and pressing 4 again leaves
    // "25". A momentary icon such as 6 is heard but does not stay selected.
    const char *heard, *selection;
  } steps[] = {
      {2, left, "palette 2:32;", "2"}, {2, middle, "palette 2:32;", "2"}, {3, left, "", "2"},
      {4, left, "group 4:32;", "24"},  {5, middle, "icon 5:32;", "245"},  {4, middle, "group 4:64;", "25"},
      {4, left, "group 4:32;", "24"},  {6, left, "palette 6:32;", "24"},
  };
  for (const auto& step : steps) {
    click(pane, step.icon, step.button);
    // The difference is the index of the step; it needs step to be a reference into the array.
    EXPECT_EQ(heard(), step.heard) << &step - steps;
    EXPECT_EQ(selection(), step.selection) << &step - steps;
  }

  UIFsetIconEnabled(PALETTE, 3, true);
  click(pane, 3);
  // A press straight after the click makes it a double click, told with code 1.
  user.screen.press();
  user.release();
  EXPECT_EQ(heard(), "palette 3:32;palette 3:1;");
}

TEST_F(Palettes, AMomentaryIconComesUpWhereverTheButtonDoes) {
  const view_id pane = show(UIF_PALETTE_TOP);
  const screen::surface_t before = picture();
  moveTo(pane, 6);
  user.press();
  // Icon 1 is selected from the start, and 6 joins it only while the button is down.
  EXPECT_EQ(selection(), "16");
  EXPECT_FALSE(picture() == before);
  moveToEmptySpace();
  user.release();
  EXPECT_EQ(selection(), "1");
  EXPECT_TRUE(picture() == before);
}

TEST_F(Palettes, TakeTheirRoomFromTheWindowAndGiveItBack) {
  const auto size = [&] {
    point_t pixels;
    vgetWindowSize(viewportOf(WINDOW), pixels.x, pixels.y);
    return pixels;
  };
  const point_t whole = size();
  for (const int side : {UIF_PALETTE_TOP, UIF_PALETTE_LEFT, UIF_PALETTE_RIGHT, UIF_PALETTE_BOTTOM}) {
    const bool column = side == UIF_PALETTE_LEFT || side == UIF_PALETTE_RIGHT;
    click(show(side), 2);
    EXPECT_EQ(heard(), "palette 2:32;");
    // A bool counts as 0 or 1 here, so a palette at the left or right takes 32 pixels from the
    // width and one at the top or bottom takes them from the height.
    EXPECT_EQ(size(), (point_t{whole.x - 32 * column, whole.y - 32 * !column})) << side;
    EXPECT_EQ(UIFshowPalette(WINDOW, PALETTE, side), UIF_ALREADY_DISPLAYED);
    UIFhidePalette(WINDOW, PALETTE);
    user.settle();
    EXPECT_EQ(size(), whole) << side;
  }
}

TEST_F(Palettes, AreClosedWhenTheyOrTheirWindowGo) {
  // The action frees the palette whose icon is being pressed, so the press must end without it.
  UIFsetPaletteAction(PALETTE, 6, [] { return UIFfreeIcon(PALETTE), 1; });
  click(show(), 6);
  EXPECT_TRUE(viewports(UIFrecordClass::palette).empty());
  UIFcreateIconInst(PALETTE, 100);
  show();
  UIFdestroyWindow(WINDOW);
  EXPECT_TRUE(viewports(UIFrecordClass::palette).empty());
  // Destroying the window closes the palette there but leaves its instance, which can still be
  // changed.
  EXPECT_EQ(UIFsetIconSelected(PALETTE, 2, true), UIF_OK);
}

TEST_F(Palettes, AnIconThatChangesUnderAMenuShowsWhenThatHasGone) {
  constexpr UIFmenuId_t MENU = 7;
  const view_id pane = show();
  UIFcreateMenu(MENU, 1);
  UIFaddMenuItem(MENU, 1, 2, "File", 0, UIF_ADD_LAST);
  for (int item = 3; item < 7; ++item) UIFaddMenuItem(MENU, 2, item, "Entry", 0, UIF_ADD_LAST);
  UIFsetTopBar(MENU, 1, WINDOW);
  click(viewports(UIFrecordClass::topBar).at(0), 0);
  // The icon changes while the menu is open over the palette; once that has closed, a redraw must
  // find nothing left to change.
  UIFsetIconSelected(PALETTE, 2, true);
  user.settle();
  click(viewports(UIFrecordClass::menu).at(0), 0);

  const screen::surface_t uncovered = picture();
  UIFrequestRedraw(pane);
  user.settle();
  EXPECT_TRUE(picture() == uncovered);
}

}  // namespace
}  // namespace kavit
