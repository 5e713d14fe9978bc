// A dialogue with one of everything, and a record of what its actions hear.
#pragma once

#include <gtest/gtest.h>
#include <utility>
#include <vector>

#include "support/dialogue_places.h"
#include "support/scratch_directory.h"

namespace kavit {

// Writes its own resource file, creates the dialogue D from it and notes each action as a pair of
// item and action code. Creation and display are separate steps, so a test can add rows or change
// items before it calls display(). A test then acts through user and compares news(), which
// empties the record, so that each comparison covers only what came after the one before.
class Form : public testing::Test {
 protected:
  static constexpr UIFdialogueId_t D = 5;
  // The values must match the ids in the resource text below. The gaps are the group 104 around
  // the two radio buttons and the column 111 of the option list, which tests reach as OPTION + 1.
  // Rows take NET + row and WIDTH + row: 100000 rows use 1000 to 100999 and stay clear of WIDTH.
  enum : UIFresourceId_t {
    WHOLE = 100,
    OK,
    CANCEL,
    CHECK,
    FAST = 105,
    CAREFUL,
    NAME,
    SECRET,
    LABEL,
    OPTION,
    MILS = 112,
    MILLIMETRES,
    LIST,
    NET_COLUMN,
    WIDTH_COLUMN,
    ICON,
    NET = 1000,
    WIDTH = 1000000,  // plus the row
  };
  using news_t = std::vector<std::pair<int, int>>;

  Form() {
    // The rules in the inner brackets tie CHECK to SECRET and NAME to CANCEL, and tests count on
    // both: SECRET takes text once CHECK is selected, and CANCEL becomes unusable when NAME is
    // emptied.
    directory.write("form.dlg", R"(--VOMARUIFDIALOGUERES-- V2.0
      [ 100 1 200 150 699 449 "A form" 7 0 0 0 [ ]
        [ 101 2 310 39 389 14 OK 7 0 14 -32767 [ ] ]
        [ 102 2 400 39 479 14 Cancel 7 0 10 -32767 [ ] ]
        [ 103 4 20 280 200 265 "With a secret" 7 0 10 -32767 [ [ 32 108 2 ] [ 64 108 4 ] ] ]
        [ 104 5 20 250 200 200 "" 7 0 10 -32767 [ ]
          [ 105 6 20 250 200 235 Fast 7 0 42 -32767 [ ] ]
          [ 106 6 20 228 200 213 Careful 7 0 10 -32767 [ ] ] ]
        [ 107 7 70 190 200 164 "" 7 0 74 -32767 [ [ 1024 102 4 ] [ 2048 102 2 ] ] ]
        [ 108 7 70 160 200 134 "" 7 0 32840 -32767 [ ] ]
        [ 109 7 20 188 66 173 Name 7 0 10 -32767 [ ] ]
        [ 110 8 20 120 200 96 "" 7 0 4106 -32767 [ ]
          [ 111 9 20 120 200 96 "" 7 0 10 -32767 [ ]
            [ 112 10 0 0 0 0 Mils -1 0 10 -32767 [ ] ]
            [ 113 10 0 0 0 0 Millimetres -1 0 10 -32767 [ ] ] ] ]
        [ 114 8 230 280 480 60 "" 7 0 906 -32767 [ ]
          [ 115 9 230 280 380 60 "" 7 0 10 -32767 [ ] ]
          [ 116 9 380 280 480 60 "" 7 0 10 -32767 [ ] ] ]
        [ 117 3 20 70 52 38 "" -1 0 16394 -32764 [ ] ]
        [ 118 12 12 290 210 204 "" 1 0 10 -32767 [ ] ] ])");
    // EXPECT, since the ASSERT macros return from the function and so cannot stand in a
    // constructor.
    EXPECT_EQ(UIFsetDialogueResourceFile(directory.file("form.dlg")), UIF_OK);
    EXPECT_EQ(UIFcreateDialogueInst(D, WHOLE), UIF_OK);
    UIFsetDialogueItemAction(D, WHOLE, [this](int, int resId, int action) {
      news_.emplace_back(resId, action);
      return 0;
    });
  }

  void display() {
    ASSERT_EQ(UIFdisplayDialogue(D, false, nullptr), UIF_OK);
    // No item lies at this point, as the leftmost begins at x 12, so tests can type at once
    // without the pointer touching anything.
    user.move(view(), {5, 5});
  }
  // Row n gets the same place in both columns. The width labels run from 4 to 10 and start over:
  // row 6 shows 10, row 7 shows 4 again.
  static void addRows(int count) {
    for (int row = 0; row < count; ++row) {
      UIFaddItemToList(D, NET_COLUMN, NET + row, "Net " + std::to_string(row));
      UIFaddItemToList(D, WIDTH_COLUMN, WIDTH + row, std::to_string(row % 7 + 4));
    }
    // Once for the whole batch, not for each row.
    UIFrefreshList(D, LIST);
  }

  static view_id view() { return dialogueViewport(D); }
  void click(UIFresourceId_t resId, screen::button_t button = screen::button_t::left) {
    clickItem(user, D, resId, button);
  }
  static bool isSelected(UIFresourceId_t resId) {
    bool selected = false;
    UIFgetItemSelected(D, resId, selected);
    return selected;
  }
  // Since it was last asked.
  news_t news() { return std::exchange(news_, {}); }

  // Whatever was drawn piece by piece must be what drawing it all anew gives.
  void expectPictureIsFresh() {
    // Settles first, so that drawing still pending is part of the picture.
    const auto pixels = [&] {
      user.settle();
      const screen::surface_t& surface = user.surfaceOf(view());
      std::string all;
      for (int y = 0; y < surface.height(); ++y) all.append(surface.row(y), surface.row(y) + surface.width());
      return all;
    };
    const std::string before = pixels();
    user.keepPicture("form_piecewise", view());
    UIFrect_t rect;
    UIFgetDialogueDimensions(D, rect);
    // Setting the dimensions it already has is what makes the dialogue draw itself anew.
    UIFsetDialogueDimensions(D, rect);
    // Not EXPECT_EQ, which would print both pictures as text on failure.
    EXPECT_TRUE(pixels() == before);
    user.keepPicture("form_fresh", view());
  }

  scratch_directory_t directory;
  news_t news_;
  // Declared last and so destroyed first, while news_, which the action writes to, still exists.
  test_user_t user;
};

}  // namespace kavit
