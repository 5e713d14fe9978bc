/*
 * Drives the framework with simulated pointer moves, buttons, keys and raw bytes, and compares the
 * lines its actions note with the lines expected. The fixture opens a pane and puts the pointer in
 * it; a test then picks events with listen, acts as the user, and reads heard(), which gives the
 * lines since the last look. send lets the program take its bytes before it returns, while the
 * tests of queues and loops post input first and run the flush or loop themselves.
 */
#include <csignal>
#include <unistd.h>

#include "device/device.h"
#include "support/scratch_directory.h"
#include "uif/input/keys.h"
#include "uif/input/state_stack.h"

#include "board_window.h"

namespace kavit {
namespace {

using screen::button_t;
// Leaves out UIF_MOVE and UIF_INPUT, so the moves that lead up to a press add no lines of their
// own.
constexpr int BUTTONS =
    UIF_MOUSE_DOWN | UIF_CLICK | UIF_DOUBLE_CLICK | UIF_START_DRAG | UIF_END_DRAG | UIF_ABORT;

class Input : public board_window_t {
 protected:
  void SetUp() override {
    board_window_t::SetUp();
    openPane();
    // Keys go to the window that has the pointer, so a test that just types needs this move. {500,
    // 500} is also the 5,5 of a test that presses without moving first.
    user.move(pane(), {500, 500});
  }
  void send(std::string_view bytes) {
    vddPushInput(bytes);
    user.settle();
  }
};

TEST_F(Input, ButtonsBecomeClicksAndDragsAtWorldPoints) {
  listen(PANE, BUTTONS);
  // The notes show hundredths of the coordinates, so {1000, 2000} is heard as 10,20.
  user.drag(pane(), {1000, 2000}, {1080, 2000});
  EXPECT_EQ(heard(), (lines_t{"down 10,20", "click 10,20"})) << "eight pixels are no drag";
  user.drag(pane(), {1000, 2000}, {3000, 1000});
  EXPECT_EQ(heard(), (lines_t{"down 10,20", "start 10,20", "end 30,10"}));
  // The second press is told as "double" alone, without another "down" or "click".
  user.doubleClick(pane(), {2000, 2000});
  EXPECT_EQ(heard(), (lines_t{"down 20,20", "click 20,20", "double 20,20"}));
  user.click(pane(), {3000, 3000}, button_t::middle);
  user.click(pane(), {3000, 3000}, button_t::right);
  user.click(pane(), {3000, 3000});
  EXPECT_EQ(heard(), (lines_t{"down 30,30 +4", "click 30,30 +4", "abort", "down 30,30", "click 30,30"}));
}

TEST_F(Input, AWindowHearsOfTheEndOfItsDragWhereverThatIs) {
  listen(PANE, UIF_START_DRAG | UIF_END_DRAG);
  user.move(pane(), {1000, 2000});
  user.press();
  user.move(pane(), {3000, 1000});
  // The pointer leaves before the button comes up, so the end of the drag is told at the last
  // place known, {3000, 1000}.
  send("\033e 0\n\033flu\n");
  EXPECT_EQ(heard(), (lines_t{"start 10,20", "end 30,10"}));
}

TEST_F(Input, AHeldButtonStartsOneDragWhileTheProgramSleeps) {
  listen(PANE, BUTTONS);
  user.press();
  std::vector<bool> sleeps;
  // The first sleep has a limit, because a held button becomes a drag after about 310 of the
  // clock's units. The second has none, and the release must come there or the wait would never
  // end.
  user.screen.whenIdle = [&](bool forEver) {
    sleeps.push_back(forEver);
    if (forEver) user.screen.release();
  };
  // Ends UIFwaitAction below. The listener set earlier still hears the same event, as "end 5,5"
  // shows.
  UIFsetWindowAction(PANE, UIF_END_DRAG, [] { return UIFexit(); });
  const int64_t start = screen::screenTime();
  UIFwaitAction();
  EXPECT_EQ(heard(), (lines_t{"down 5,5", "start 5,5", "end 5,5"}));
  EXPECT_EQ(sleeps, (std::vector{false, true}));
  EXPECT_NEAR(screen::screenTime() - start, 310, 10);
}

TEST_F(Input, MovesCollapseAndSnapToTheGrid) {
  listen(PANE, UIF_MOVE | UIF_INPUT);
  UIFsetGrid(7, 1000, 1000, {0, 0});
  UIFuseWindowGrid(PANE, 7);
  // Three moves are pumped but not yet acted on, so they count as one at the last place, 31,19,
  // which snaps to 30,20.
  for (const coord_t x : {1100, 2100, 3100}) {
    user.screen.move(user.windowOf(pane()), user.pixelOf(pane(), {x, 1900}));
    winPumpMessages(false);
  }
  user.type("a");
  // 33,21 snaps to 30,20 again, so no second move is told until gridding is off.
  user.move(pane(), {3300, 2100});
  EXPECT_EQ(heard(), (lines_t{"move 30,20", "key 97"}));
  UIFenableMouseGridding(false);
  user.move(pane(), {3400, 2100});
  EXPECT_EQ(heard(), (lines_t{"move 34,21"}));
}

TEST_F(Input, AKeyFindsThePointerAgainAfterADialogueWasAnsweredByKey) {
  listen(PANE, UIF_INPUT);
  // Queued beforehand because UIFalert does not return until the dialogue is answered. The pointer
  // never moves, yet the next key must reach the pane.
  user.then([&] { user.screen.type("\n"); });
  UIFalert(UIF_INFORMATION_ALERT, "Saved");
  user.type("a");
  EXPECT_EQ(heard(), (lines_t{"key 97"}));
}

TEST_F(Input, SequencesGiveTheirKeyCodes) {
  listen(PANE, UIF_INPUT);
  // A key coming up gives no code, and an unknown sequence is dropped up to its newline, so the
  // "b" after "junk" is still heard. Between g0 and g0u characters are swallowed: x is lost and y
  // arrives as 121.
  const std::pair<const char*, lines_t> CASES[] = {{"\033k1\n\033k1u\n", {"key 254"}},
                                                   {"\033k21\n", {"key 233"}},
                                                   {"\033k41\n\033kx\n", {}},
                                                   {"\033f5\n", {"key 210"}},
                                                   {"\033f19\n", {"key 0"}},
                                                   {"\033f22\n\033fD\n", {}},
                                                   {"\033fh\n", {"key 187"}},
                                                   {"\033q junk\nb", {"key 98"}},
                                                   {"\033Xc\033D\n", {"key 99"}},
                                                   {"\xe9", {"key 233"}},
                                                   {"\033g0\nx\033g0u\ny", {"key 121"}}};
  for (const auto& [bytes, expected] : CASES) {
    send(bytes);
    EXPECT_EQ(heard(), expected) << bytes;
  }
  send("\033e 0\nz");
  EXPECT_EQ(heard(), lines_t{}) << "nobody has the pointer";
}

TEST(InputTrace, EchoesCharactersAndSequencesWhenAskedTo) {
  // Must be set before the user is constructed; the trace goes on after the variable is removed.
  setenv("vmr_rgptrace", "1", 1);
  const test_user_t user;
  unsetenv("vmr_rgptrace");
  UIFflushEvents();
  testing::internal::CaptureStdout();
  vddPushInput("a\n\033fld\n\t");
  UIFflushEvents();
  // Each character is followed by a newline, so the typed newline gives two, and the tab, which
  // cannot be shown, appears as its code 9.
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "a\n\n\n<esc>fld\n<9>\n");
}

TEST_F(Input, KeysAreReplacedByTheirDefinitions) {
  listen(PANE, UIF_INPUT);
  const scratch_directory_t folder;
  // Reading goes on after l10 but stops at "nokey". What was defined before that holds, while f3
  // keeps its own code, 252.
  folder.write("keys", "--VOMARUIFKEYDEFRES-- V1.0\nF1 \"a\\\\^^\" l10 skipped f2 ^\xfd l1s b nokey c f3 d");
  EXPECT_EQ(UIFloadKeyDefs(PANE, folder.file("keys")), UIF_BAD_RESOURCE_FILE);
  EXPECT_EQ(UIFloadKeyDefs(PANE, folder.file("none")), UIF_FILE_NOT_FOUND);
  send("\033k1\n\033k2\n\033f10\n\033k3\n");  // the second names itself
  EXPECT_EQ(heard(), (lines_t{"key 97", "key 94", "key 98", "key 252"}));
  EXPECT_EQ(uif::UIFkeyNameToCode("f20s"), 214);
}

TEST_F(Input, LeavesInnermostFirstAndEntersOutermostFirst) {
  UIFcreatePane(3, WINDOW, std::nullopt, true);
  place(3, {{300, 100}, {400, 200}});
  for (const UIFwindowId_t id : {WINDOW, PANE, 3}) listen(id, UIF_ACTIVATE);
  user.move(viewportOf(3), {500, 3500});
  send("\033e 0\n");
  user.move(pane(), {500, 500});
  UIFdestroyWindow(PANE);
  // Window 1 holds both panes, so a move from 2 to 3 neither leaves nor enters it. Destroying a
  // pane under the pointer counts as leaving it.
  EXPECT_EQ(heard(), (lines_t{"leave 2", "enter 3", "leave 3", "leave 1", "enter 1", "enter 2", "leave 2"}));
}

TEST_F(Input, LoopsEndInAnyOrder) {
  const auto nested = [&](int id) {
    UIFeventLoop(id);
    return note("loop " + std::to_string(id));
  };
  UIFsetEventAction(1, [&](int, int id) { return nested(id); });
  // The second event is taken inside the loop that the first one starts, so loop 20 runs within
  // loop 10, and that within UIFwaitAction.
  UIFnotifyEvent(1, 10);
  UIFnotifyEvent(1, 20);
  user.then([] { UIFexit(); });
  // Loop 10 is told to end while loop 20 still runs inside it, so it can return only after loop 20
  // has.
  user.then([] { UIFexitEventLoop(10); });
  user.then([&] { note("still running"); });
  user.then([] { UIFexitEventLoop(20); });
  UIFwaitAction();
  EXPECT_EQ(heard(), (lines_t{"still running", "loop 20", "loop 10"}));
  EXPECT_EQ(UIFexit(), UIF_BAD_OP);
}

TEST_F(Input, APeerEndsALoopThatSleeps) {
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  // The byte is written before the loop starts, so the descriptor is ready when the loop sleeps.
  // The note is the result of UIFexitEventLoop, 0.
  screen::watchDescriptor(ends[0], [&] { note(std::to_string(UIFexitEventLoop(5))); });
  ASSERT_EQ(write(ends[1], "x", 1), 1);
  UIFeventLoop(5);
  EXPECT_EQ(heard(), lines_t{"0"});
  screen::unwatchDescriptor(ends[0]);
  for (const int end : ends) close(end);
}

TEST_F(Input, TheIdleActionComesAfterAllInputAndAgainAfterASignal) {
  listen(PANE, UIF_INPUT);
  bool signalled = false;
  UIFsetIdleAction([&] {
    note("idle");
    // The wait ends only if the idle action is called a second time, after the flag has been set.
    if (signalled) UIFexit();
  });
  user.screen.type("a");
  user.then([&] { signalled = true; });
  UIFwaitAction();
  EXPECT_EQ(heard(), (lines_t{"key 97", "idle", "idle"}));
}

TEST_F(Input, EventActionsRunNewestFirstUntilOneAnswers) {
  UIFsetEventAction(9, [&] { return note("old"); });
  UIFsetEventAction(9, [&](int, int argument) {
    note("new");
    UIFflushEvents();  // shares the marker of the flush that is running
    // An answer of 0 passes the event on to the older action, and 1 stops it here, so "old" is
    // heard for the first event alone.
    return argument;
  });
  UIFnotifyEvent(9, 0);
  UIFflushEvents();
  UIFnotifyEvent(9, 1);
  UIFflushEvents();
  EXPECT_EQ(heard(), (lines_t{"new", "old", "new"}));
  EXPECT_EQ(UIFdeleteEventAction(8), UIF_UNKNOWN_ID);

  UIFsetEventAction(UIF_PEER_MESSAGE_EVENT, [&](int, int number) { return note(std::to_string(number)); });
  send("\033M 42\n");
  EXPECT_EQ(heard(), lines_t{"42"});
}

TEST_F(Input, AFlushTakesUpdatesAndViewKeysAndKeepsTheRestInOrder) {
  listen(PANE, UIF_UPDATE | UIF_INPUT | UIF_CLICK);
  // Calls UIFflush while another one is running; the 30 in the expected line is what the inner
  // call returns.
  UIFsetWindowAction(PANE, UIF_ZOOM,
                     [&] { return note("zoom " + std::to_string(UIFflush(UIF_FLUSH_UPDATES))); });
  UIFsetEventAction(9, [&] { return note("event"); });
  const screen::window_id_t window = user.windowOf(pane());
  user.screen.type("a");
  user.screen.click(window, user.pixelOf(pane(), {1000, 1000}));
  user.screen.tap(screen::KEY_F1 + 8);
  user.screen.click(window, user.pixelOf(pane(), {2000, 2000}));
  UIFnotifyEvent(9, 0);
  UIFupdateWindow(PANE);

  UIFflush(UIF_FLUSH_UPDATES);
  EXPECT_EQ(heard(), lines_t{"update"});
  UIFflush(UIF_FLUSH_VIEW_KEYS);
  EXPECT_EQ(heard(), lines_t{"zoom 30"});
  // What the two partial flushes passed over comes out in the order it was posted.
  UIFflushEvents();
  EXPECT_EQ(heard(), (lines_t{"key 97", "click 10,10", "click 20,20", "event"}));
}

TEST_F(Input, StatesPopInReverseAndTheTerminateSignalResetsThem) {
  listen(PANE, UIF_INPUT);
  UIFpushState(uif::state_t::titleButtonPress);
  UIFpushState(uif::state_t::listEntryDrag);
  // Only the state pushed last can be popped, so both stay and the "a" typed next is not heard.
  EXPECT_FALSE(UIFpopState(uif::state_t::titleButtonPress));
  user.type("a");
  std::raise(SIGTERM);
  user.settle();
  user.type("b");
  EXPECT_EQ(heard(), lines_t{"key 98"});
}

TEST_F(Input, AnActionMayDestroyItsWindow) {
  listen(WINDOW, UIF_CLOSE);
  UIFsetWindowAction(WINDOW, UIF_CLOSE, UIFdestroyWindow);
  // The window's close action destroys it while the event is still being handled, and the pane
  // inside goes with it.
  user.screen.askToClose(user.windowOf(pane()));
  user.settle();
  EXPECT_EQ(heard(), lines_t{"close"});
  EXPECT_TRUE(user.screen.shownWindows().empty());
  EXPECT_EQ(UIFupdateWindow(PANE), UIF_WINDOW_NOT_FOUND);
}

TEST_F(Input, BusyIsOneCount) {
  // Must not take the count below zero: from -1, the next three calls would end at 0 and show the
  // arrow instead of the wait cursor.
  UIFbusy(false);
  UIFbusy(true);
  UIFbusy(true);
  UIFbusy(false);
  user.move(pane(), {900, 900});
  EXPECT_EQ(user.screen.cursorShape(), screen::cursor_shape_t::wait);
  UIFbusy(false);
  EXPECT_EQ(user.screen.cursorShape(), screen::cursor_shape_t::arrow);
}

}  // namespace
}  // namespace kavit
