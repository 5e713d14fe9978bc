// What the driver offers beside drawing and input: boxes, icons, logs, recorded events, terminals, its own
// cursor.
#include <fcntl.h>
#include <unistd.h>

#include "device/drawing/back_end.h"
#include "device/drawing/bitmaps.h"
#include "device/drawing/shape_path.h"
#include "device/input/event_recording.h"
#include "device/input/input_requests.h"
#include "device/input/readout.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/shell_windows.h"
#include "device/viewports/text_painting.h"
#include "device/viewports/view_boxes.h"
#include "runtime/system/environment.h"
#include "support/scratch_directory.h"

#include "window_fixture.h"

using namespace kavit;

namespace {

using Services = window_fixture_t;

// The fixture's window is 400 x 300 and the pane takes 25 by 50 percent of it at the lower left,
// so it is 100 x 150 pixels. Its area is one pixel smaller on each side, 98 x 148, which is why
// column 99 is in the window but not in the area.
TEST_F(Services, BoxesAndPointsAreMeasuredUpwards) {
  const viewport_t& pane = *vfindViewport(openPane("pane", "ll=(0,0):ur=(25,50)"));
  EXPECT_EQ(vddCurrentWindowSize(), (point_t{100, 150}));
  EXPECT_EQ(vddCurrentAreaSize(), (point_t{98, 148}));
  EXPECT_EQ(vddClampToWindow({500, 500}), (point_t{99, 149}));
  EXPECT_EQ(vddSideCrossed({99, 150}), ABOVE_WINDOW);
  EXPECT_EQ(vddSideCrossed({99, 149}), INSIDE_WINDOW);
  EXPECT_TRUE(vddBoxOverlapsWindow(pane, {{99, 0}, {120, 9}}));
  EXPECT_FALSE(vddBoxOverlapsArea(pane, {{99, 0}, {120, 9}}));
  // The pane covers the parent's lower left corner. Counted upwards, this rectangle is the piece
  // of the parent straight above it, rows 150 to 299.
  EXPECT_EQ(vddVisRectAt(*pane.parent, 1), (box_t{{0, 150}, {99, 299}}));
  EXPECT_EQ(logOf([&] { vddVisRectAt(*pane.parent, 2); }), "DPX ERROR : invalid visrect 2\n");

  // The fill asks for the whole picture, so the number of coloured pixels is the size of the clip.
  // Rectangle 1 has to come before the whole clip, because the colour is not removed between the
  // calls.
  const auto paintedWith = [&](int clip) {
    EXPECT_TRUE(vddClipToVisRect(*pane.parent, clip));
    winPlainPainter(5).fillBox(picture().box());
    return count(5);
  };
  EXPECT_EQ(paintedWith(1), 100 * 150);
  EXPECT_EQ(paintedWith(WHOLE_CLIP), 400 * 300);
}

TEST_F(Services, AnIconOutlivesTheViewportInWhichItWasPainted) {
  const view_id icon = driver.open("icon=icon:ll=(0,0):ur=(1,1):colours=256:minwidth=16:minheight=10");
  vddSetWindowData(5);
  showPixels(icon);
  // Columns 0 to 7 and rows 0 to 9 make the 80 pixels that are counted below. They go to the
  // icon's own surface, so the window still has none of them.
  write(icon, order_list_t().set(COLOUROP, 3).at(RFILLOP, {{0, 0}, {7, 9}}));
  EXPECT_EQ(count(3), 0);
  vcfDeleteViewport("icon");

  order_list_t orders;
  // The operand 5 is the number given to vddSetWindowData above. It still finds the picture after
  // the viewport is deleted.
  orders.entry(ICONOP).point({50, 50}).operand(int32_t{5});
  write(view, orders);
  EXPECT_EQ(count(3), 80);
}

TEST_F(Services, ATextWindowScrollsAndKeepsWhatIsErased) {
  const view_id text = driver.open("note=report:ll=(0,0):ur=(30,10):colours=2");
  vfprintf(text, "a\nb\nc");
  // The lines move up by one and the last keeps its text, hence c twice. The 99 reaches far past
  // the three lines.
  vddTextScroll(text, 1, 99, 1);
  EXPECT_EQ(vfindViewport(text)->text.lines, (std::vector<std::string>{"b", "c", "c"}));

  // A copy, not a reference, so it survives the erasing. The erase touches the pixels and not the
  // stored lines, from which the redraw restores the same picture.
  const screen::surface_t shown = driver.surfaceOf(text);
  vddTextErase(text);
  EXPECT_TRUE(driver.surfaceOf(text) == screen::surface_t(shown.width(), shown.height()));
  vddTextRedraw(text);
  EXPECT_TRUE(driver.surfaceOf(text) == shown);
}

TEST_F(Services, TheEntryLogAndTheInputTraceAreWritten) {
  const scratch_directory_t directory;
  ::setenv("vmr_entry_logfile", directory.file("entry").c_str(), 1);
  // The variable is set just for the opening. The text printed afterwards still reaches the file.
  const view_id entry = driver.open("in=entry:ll=(0,0):ur=(30,10):colours=2");
  ::unsetenv("vmr_entry_logfile");
  vfprintf(entry, "said %d", 1);
  EXPECT_EQ(directory.read("entry"), "said 1");

  const std::filesystem::path before = std::filesystem::current_path();
  // The trace file has a fixed name and lands in the directory that is current when the trace is
  // switched on, so the directory is changed around that one call.
  std::filesystem::current_path(directory.file(""));
  vsetInputTrace(true);
  std::filesystem::current_path(before);
  input();
  // Five bytes: vgetc takes four, vpeekc looks at the fifth and vddGetInputChar then takes it. The
  // trace shows that last byte once, as <2>.
  vddPushInput("\033x\na\2");
  for (int read = 0; read < 4; ++read) vgetc(view);
  vpeekc(view);
  vddGetInputChar();
  EXPECT_EQ(directory.read("dpxtrace.log"), "<esc>x\na\n<2>\n");
}

TEST_F(Services, RecordedEventsArePlayedUntilTheFileEnds) {
  const scratch_directory_t directory;
  const int file = ::open(directory.file("events").c_str(), O_RDWR | O_CREAT, 0600);
  const std::string log = logOf([&] {
    winRecordEventsTo(file);
    winRecordEvent({.type = 4, .serial = 9, .display = 1});
    ::lseek(file, 0, SEEK_SET);
    // Recording and playing share one descriptor and so one file offset, which the lseek above has
    // put back to the start.
    winPlayEventsFrom(file);
    EXPECT_TRUE(winEventsPending(false, 1));
    // The serial comes from the file, but the display is the one the caller passes: 7, not the
    // recorded 1.
    const recorded_event_t event = winNextEvent(7).value();
    EXPECT_EQ((std::pair{event.serial, event.display}), (std::pair{9u, 7u}));
    EXPECT_FALSE(winNextEvent(7));
    EXPECT_FALSE(winEventsPending(false, 1));
  });
  EXPECT_EQ(
      log,
      "DPX RECORDING - EVENT TYPE 4\nDPX PLAYING - EVENT TYPE 4\nDPX WARNING - FAILED TO PLAYBACK EVENT\n");
  ::close(file);
}

TEST_F(Services, ATerminalThatCannotStartIsReported) {
  // Kept so that the search path can be put back for the tests that follow.
  const std::string path = environmentVariable("PATH").value_or("");
  ::setenv("PATH", "/nowhere", 1);
  const std::string log = logOf([] { EXPECT_EQ(vopenShellWindow("main"), VIEW_FAILED); });
  ::setenv("PATH", path.c_str(), 1);
  EXPECT_TRUE(log.starts_with("DPX: WARNING - Failed to create child process")) << log;
}

TEST_F(Services, ThePointerIsWarpedOnRequestOnlyWhenAllowed) {
  vddWarpOnRequest({10, 20});
  EXPECT_EQ(input(), "");
  vddSetWarpHook(true);
  vddWarpOnRequest({10, 20});
  // The request counts y from the other edge: row 20 of 300 is reported as 300 - 1 - 20 = 279.
  EXPECT_EQ(input(), "<t 10,279>");
  // The slop is measured from the warped position 10,20. Eight pixels off in both directions still
  // counts, nine in one does not.
  EXPECT_TRUE(winWithinClickSlop({18, 12}));
  EXPECT_FALSE(winWithinClickSlop({19, 20}));
}

TEST_F(Services, WhatIsForcedOrClearedLeavesNoTrace) {
  const screen::surface_t blank = picture();
  vsetCrossHair(view, true);
  const screen::surface_t crossed = picture();
  vddHideCursor();
  vddForceRestoreCursor();
  EXPECT_TRUE(picture() == crossed);
  // This pairs with the hide above, although the forced restore has already brought the cross hair
  // back. If it were drawn twice or left behind, the next hide would not give the blank picture.
  vddRestoreCursor();
  vddHideCursor();
  EXPECT_TRUE(picture() == blank);

  ginSetReadout(true, 0, 0, 1, 0, true);
  EXPECT_GT(count(7), 0);
  winClearReadout();
  EXPECT_TRUE(picture() == blank);

  // The ink is changed without the viewport's knowledge. The forced selection must put the
  // viewport's own colour back even though it may seem to be selected already.
  winSetForeground(9);
  vddForceSelect(*vfindViewport(view));
  EXPECT_EQ(winPainter().ink, stateOf(view).appliedColour);
}

TEST(FillThreshold, ASmallShapeIsOnePolygonWhateverItsContours) {
  order_list_t twoBoxes;
  twoBoxes.at(SFILLOP, {{0, 0}}).at(LINEOP, {{4, 0}, {4, 4}, {0, 4}}).at(MOVEOP, {{10, 10}});
  twoBoxes.at(LINEOP, {{14, 10}, {14, 14}, {10, 14}}).set(EFILLOP);
  const auto filledWith = [&](int threshold) {
    order_sheet_t sheet(20, 20);
    device::vpSetFillThreshold(threshold);
    return sheet.draw(twoBoxes).count(1);
  };
  // The two contours have eight points together. At threshold 8 they are filled as two squares of
  // 4 x 4 = 16 pixels; at 9 the shape counts as small, and one polygon through all its points
  // covers a different number.
  EXPECT_EQ(filledWith(8), 32);
  EXPECT_NE(filledWith(9), 32);
  EXPECT_EQ(filledWith(-1), filledWith(9));
}

}  // namespace
