// A report in a text window.
#include <gtest/gtest.h>
#include <utility>

#include "support/dialogue_places.h"
#include "support/scratch_directory.h"
#include "uif/text/registry.h"

namespace kavit {
namespace {

constexpr UIFwindowId_t W = 3;
constexpr int TEXT_INK = 7, PAPER = 0;

// Opens a window with one view and an attached text for each test. Members are built in the order
// declared, so user exists before the text is created, and the text exists before the constructor
// body attaches it. The view has to be there before its size can be asked.
class TextWindow : public testing::Test {
 protected:
  TextWindow() {
    EXPECT_EQ(UIFTEXTcreateWindow(W, UIF_NONE, "Report", false, 100, 100, 599, 399), 0);
    EXPECT_EQ(UIFTEXTcreateView(W, 0, true, true, true, true, TEXT_INK, PAPER, UIF_MEDIUM_FONT), 0);
    EXPECT_EQ(UIFTEXTattachText(W, text), 0);
    UIFTEXTgetViewSize(W, rows, columns);
  }

  void printLines(int count) {
    for (int line = 1; line <= count; ++line) UIFTEXTprintf(text, "Net_%d\t$%d.5$ mm\n", line, line % 9);
    user.settle();
  }
  // The middle of a cell of the view, from 0.
  static point_t cell(int row, int column) {
    // Rows run downwards while y grows upwards. With glyphs of 8 by 14, textLeft 40 and top 400,
    // cell(1, 2) is {60, 379}. The view must exist, so this cannot be called once the window is
    // destroyed.
    const uif::uiftext_view_t& view = *uif::findView(W);
    return {view.textLeft + column * view.glyphWidth + view.glyphWidth / 2,
            view.top - row * view.glyphHeight - view.glyphHeight / 2};
  }
  int pixelsIn(int row, int column, int colour) {
    int count = 0;
    for (int dx = -3; dx <= 3; ++dx)
      for (int dy = -6; dy <= 6; ++dy)
        count += user.colourAt(viewportOf(W), {cell(row, column).x + dx, cell(row, column).y + dy}) == colour;
    return count;
  }
  static int firstLine() {
    int line = 0, column = 0;
    UIFTEXTgetScrollPos(W, line, column);
    return line;
  }

  test_user_t user;
  const uiftext_t text = UIFTEXTcreateText();
  int rows = 0, columns = 0;
};

TEST_F(TextWindow, FollowsWhatIsPrintedAndScrollsByKeysAndThumb) {
  printLines(500);
  EXPECT_EQ(firstLine(), 500 - rows + 1);
  UIFTEXTscrollTo(W, 1, 1);
  user.move(viewportOf(W), cell(2, 2));
  user.tap(screen::KEY_PAGE_DOWN);
  // A page is half the rows, rounded down: with 25 rows the top line goes from 1 to 13.
  EXPECT_EQ(firstLine(), 1 + rows / 2);

  const view_id bar = UIFfindWindow(W)->verticalBar.viewport;
  const box_t track = dtlGetDialogWindow(bar);
  const coord_t x = widgets::centreOf(track).x;
  user.drag(bar, {x, track.ur.y - 30}, widgets::centreOf(track));
  EXPECT_NEAR(firstLine(), 250, 25);
  const auto atTop = [&] { return dtlPickResource(bar, {x, track.ur.y - 24}).value_or(dtl_pick_t{}).kind; };
  EXPECT_NE(atTop(), wgt_part::slider);
  UIFTEXTscrollTo(W, 1, 1);
  user.settle();
  user.keepPicture("report_at_top", viewportOf(W));
  EXPECT_EQ(atTop(), wgt_part::slider);
  user.keepPicture("report_scrolled", viewportOf(W));
}

TEST_F(TextWindow, IsCutPastedAndSaved) {
  printLines(3);
  UIFTEXTsetRangeAttributes(text, 3, 1, 3, 5, UIFTEXT_COLOUR, 2);
  user.drag(viewportOf(W), cell(0, 0), cell(0, 30));
  user.keepPicture("report", viewportOf(W));
  EXPECT_GT(pixelsIn(2, 0, 2), 0);
  EXPECT_GT(pixelsIn(0, 0, TEXT_INK), pixelsIn(0, 0, PAPER)) << "the selection is inverted";
  user.tap(screen::KEY_PAD_0 + 9);
  // After the cut, row 2 is the empty last line. Net_1 goes there with its newline, so the typed
  // word starts a line of its own below it.
  user.click(viewportOf(W), cell(2, 0));
  user.tap(screen::KEY_PAD_0 + 7);
  user.type("end");
  user.keepPicture("report_pasted", viewportOf(W));
  EXPECT_GT(pixelsIn(1, 0, 2), 0);

  const scratch_directory_t directory;
  EXPECT_EQ(UIFTEXTsaveFile(text, directory.file("report")), 0);
  EXPECT_EQ(directory.read("report"), "Net_2\t$2.5$ mm\nNet_3\t$3.5$ mm\nNet_1\t$1.5$ mm\nend\n");
  EXPECT_EQ(UIFTEXTsaveFile(text, directory.file("no/folder")), UIFTEXT_CANNOT_OPEN);
  EXPECT_EQ(UIFTEXTreadFile(text, directory.file("none")), UIFTEXT_CANNOT_OPEN);
  EXPECT_EQ(UIFTEXTreadFile(text, directory.file("")), UIFTEXT_READ_FAILED);
}

TEST_F(TextWindow, TheProgramCutsAndPastesRanges) {
  UIFTEXTprint(text, "one\ntwo\nthree");
  // The cut and UIFTEXTgetRange start at the position of the text and are given only their end. A
  // cut up to {2, 2} takes "one", the newline and "tw"; the refused one up to {2, 9}, beyond the
  // end of "two", has taken nothing.
  UIFTEXTsetPosition(text, 1, 1);
  EXPECT_EQ(UIFTEXTcut(text, 2, 9), UIFTEXT_BAD_RANGE);
  EXPECT_EQ(UIFTEXTcut(text, 2, 2), 0);
  UIFTEXTsetPosition(text, UIFTEXT_END, UIFTEXT_END);
  EXPECT_EQ(UIFTEXTpaste(text), 0);
  UIFTEXTsetPosition(text, 1, 1);
  std::string all;
  UIFTEXTgetRange(text, UIFTEXT_END, UIFTEXT_END, all);
  EXPECT_EQ(all, "o\nthreeone\ntw\n");
}

TEST_F(TextWindow, TheCursorBlinksUntilAKeyShowsItAgain) {
  const auto isShown = [&] { return pixelsIn(0, 0, TEXT_INK) > 0; };
  user.move(viewportOf(W), cell(0, 0));
  EXPECT_TRUE(isShown());
  user.wait(600);
  EXPECT_FALSE(isShown());
  user.tap(screen::KEY_LEFT);
  EXPECT_TRUE(isShown());
  // The phases count from the key. If each lasted 500, the cursor would be hidden at 600 and shown
  // again at 1100, while without the new start 1700 would fall in a hidden phase.
  user.wait(1100);
  EXPECT_TRUE(isShown());
}

TEST_F(TextWindow, AReadOnlyViewSaysSo) {
  UIFTEXTattachText(W, uiftext_t::defaultText);
  user.move(viewportOf(W), cell(0, 0));
  bool alerted = false;
  // Queued before the key is typed, because the alert comes up while type is still running and has
  // to be closed there.
  user.then([&] { alerted = UIFcloseDialogue(UIF_ALERT_DIALOGUE) == UIF_OK; });
  user.type("x");
  EXPECT_TRUE(alerted);
}

TEST_F(TextWindow, ACallbackLearnsTheLineAndMayDestroyEverything) {
  printLines(5);
  UIFTEXTscrollTo(W, 3, 1);
  int pointedAt = 0;
  UIFTEXTsetCallbacks(W, UIFTEXT_POINTER_CALLBACK, {.pointer = [&](int, int line, int, bool onText) {
                        if (!onText) return;
                        pointedAt = line;
                        UIFTEXTdestroyText(text);
                        UIFdestroyWindow(W);
                      }});
  user.move(viewportOf(W), cell(1, 2));
  EXPECT_EQ(pointedAt, 4);
  EXPECT_EQ(UIFTEXTscrollTo(W, 1, 1), UIFTEXT_NO_VIEW);
}

TEST_F(TextWindow, ResizesAndTakesItsTextAlongWhenItIsClosed) {
  user.resize(viewportOf(W), 700, 500);
  int moreRows = 0, moreColumns = 0;
  UIFTEXTgetViewSize(W, moreRows, moreColumns);
  EXPECT_TRUE(moreRows > rows && moreColumns > columns);
  printLines(100);
  EXPECT_GT(pixelsIn(0, 0, TEXT_INK) * pixelsIn(moreRows - 1, 0, TEXT_INK), 0);
  user.screen.askToClose(user.windowOf(viewportOf(W)));
  user.settle();
  EXPECT_EQ(viewportOf(W), 0);
  EXPECT_EQ(UIFTEXTgetOverwrite(text), UIFTEXT_NO_TEXT);
}

TEST_F(TextWindow, TellsOfMarginsTheCursorSelectionsAndTheClipboard) {
  printLines(2);
  std::string heard;
  const auto note = [&](const char* what, auto number) { heard += what + std::to_string(int(number)) + " "; };
  UIFTEXTsetCallbacks(W, ~UIFTEXT_POINTER_CALLBACK,
                      {.margin = [&](int, int line, int left, int, int right,
                                     int) { note(right - left == 9 ? "margin" : "?", line); },
                       .cursorMoved = [&](int, int, int column, bool) { note("cursor", column); },
                       .selection = [&](int, UIFTEXTselection_t kind, auto...) { note("selection", kind); },
                       .clipboard = [&](int, UIFTEXTclipboard_t change) { note("clipboard", change); }});
  // Ten columns run from left to left + 9. Two printed lines give three margins, because the empty
  // last line has one too.
  UIFTEXTsetMargin(W, 10);
  user.settle();
  EXPECT_EQ(std::exchange(heard, ""), "margin1 margin2 margin3 ");
  UIFTEXTclearCallbacks(W, UIFTEXT_MARGIN_CALLBACK);
  user.move(viewportOf(W), cell(1, 2));
  heard.clear();
  user.doubleClick(viewportOf(W), cell(1, 2));
  user.tap(screen::KEY_PAD_0 + 5);
  // The double click takes Net_2 and puts the cursor at column 3, which is cell 2 counted from 0.
  // The copy clears the selection and leaves the cursor at column 6, behind the five characters.
  EXPECT_EQ(heard, "selection2 cursor3 clipboard2 selection0 cursor6 ");
}

TEST_F(TextWindow, AnotherTextEndsADragAndTakesKeys) {
  printLines(3);
  user.move(viewportOf(W), cell(0, 0));
  user.press();
  user.move(viewportOf(W), cell(1, 4));
  const uiftext_t other = UIFTEXTcreateText();
  // The button is still down here. The release then meets a text in which no drag was begun, and
  // the click and the key go to that text.
  UIFTEXTattachText(W, other);
  user.release();
  user.click(viewportOf(W), cell(0, 0));
  user.type("x");
  std::string line;
  UIFTEXTgetLine(other, 1, line);
  EXPECT_EQ(line, "x");
}

}  // namespace
}  // namespace kavit
