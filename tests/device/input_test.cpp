// From keys, buttons and the pointer to the bytes of the input.
#include "runtime/failures/failure.h"
#include "support/look_for.h"
#include "support/scratch_directory.h"

#include "window_fixture.h"

using namespace kavit;
using namespace kavit::screen;

namespace {

// Adds to the window fixture a count of stop key calls and a way to press one key and read what it
// gave. The counts run on through a test, so a whole table of keys is checked against one total.
struct Input : window_fixture_t {
  int interrupts = 0, quits = 0;

  Input() {
    vddSetStopKeyHandlers([this] { ++interrupts; }, [this] { ++quits; });
    // Each text comes back in angle brackets when its button is let go, here as <flu>.
    vddSetMouseLeftUpMacro("flu");
    vddSetMouseMiddleUpMacro("fmu");
  }
  // The modifier goes down before the key and up after it, so any bytes of its own enclose those
  // of the key: Control around A gives <g0>a<g0u>. Reading the input at the end leaves nothing
  // over for the next call.
  std::string tap(int key, int held = KEY_NONE) {
    if (held) user.keyDown(held);
    user.tap(key);
    if (held) user.keyUp(held);
    return input();
  }
};

TEST_F(Input, KeysBecomeBytes) {
  // Keys reported as sequences follow the pointer position. The pointer rests at pixel row 150 of
  // a window 300 high and y counts upwards, so 299 - 150 gives the 149 seen here.
  const struct {
    int key, held;
    const char* bytes;
  } cases[] = {
      {'A', KEY_NONE, "a"},
      {'A', KEY_CONTROL, "<g0>a<g0u>"},
      {KEY_ENTER, KEY_NONE, "\n"},
      {KEY_BACKSPACE, KEY_NONE, "\177"},
      {KEY_LEFT, KEY_NONE, "\2"},
      {KEY_HOME, KEY_NONE, ""},
      {KEY_F1, KEY_NONE, "<t 200,149><k1>"},
      {KEY_F2, KEY_SHIFT, "<t 200,149><k22>"},
      {KEY_PAGE_UP, KEY_SHIFT, "<t 200,149><fU>"},
      {KEY_ESCAPE, KEY_NONE, "<t 200,149><fr>"},
      {KEY_TAB, KEY_NONE, "\t"},
      {'Q', KEY_CONTROL, "<g0><g0u>"},
  };
  for (const auto& row : cases) EXPECT_EQ(tap(row.key, row.held), row.bytes) << row.key;
  // Tab interrupts and still yields its byte, while Control with Q quits and leaves only the two
  // Control sequences.
  EXPECT_EQ(interrupts, 1);
  EXPECT_EQ(quits, 1);
  // Shift stays down over both taps. It turns Control with Z into y but leaves Control with A as
  // it was.
  user.keyDown(KEY_SHIFT);
  EXPECT_EQ(tap('Z', KEY_CONTROL), "<g0>y<g0u>");
  EXPECT_EQ(tap('A', KEY_CONTROL), "<g0>a<g0u>");
  user.keyUp(KEY_SHIFT);

  // Num lock is a state and not a key held down, so the message is posted with its flag already
  // set.
  postMessage({.kind = message_kind_t::key_down,
               .window = window,
               .position = {},
               .value = KEY_END,
               .modifiers = {.numLock = true}});
  EXPECT_EQ(input(), "<t 200,149><f10>");
}

TEST_F(Input, AKeyFileBindsKeysAnew) {
  const scratch_directory_t directory;
  // The first three lines are good and the last four each fail in another way. A bad line is
  // logged and skipped, and the bindings read before it stay in force.
  directory.write("keys", "F1 F REPAINT\nF2 S zoom\nF3 F NONE\nML S click\nHome S x\nF4 F nothing\nF4 X y\n");
  EXPECT_EQ(logOf([&] { vddReadKeyFile(directory.file("keys")); }),
            "addUserBinding : key 'ML' not enabled for user binding\n\r"
            "addUserBinding : key name 'Home' not found\n\r"
            "addUserBinding : function name 'nothing' not found\n\r"
            "addUserBinding : illegal binding type 'X'\n\r");
  EXPECT_EQ(tap(KEY_F1), "<t 200,149><k4>");
  // A binding of type S gives its text and a newline, one of type F the function's sequence, and
  // NONE silences the key.
  EXPECT_EQ(tap(KEY_F1 + 1), "zoom\n");
  EXPECT_EQ(tap(KEY_F1 + 2), "");
  EXPECT_EQ(vddReadKeyFile(directory.file("none")), -1);
}

TEST_F(Input, ButtonsComeAfterTheirPosition) {
  user.doubleClick(window, {10, 299});
  // The second press comes as fL straight after the first release, without a position of its own.
  // Both releases and the first press have theirs.
  EXPECT_EQ(input(), "<t 10,0><t 10,0><fl><t 10,0><flu><fL><t 10,0><flu>");

  // Enough time passes that the next press does not count as a further click of the double click.
  user.advanceClock(1000);
  // Control makes the left button a middle one. That is settled at the press: Control is up again
  // before the release, which still gives fmu.
  user.keyDown(KEY_CONTROL);
  user.press();
  user.keyUp(KEY_CONTROL);
  user.release();
  EXPECT_EQ(input(), "<g0><t 10,0><fm><g0u><t 10,0><fmu>");

  user.askToClose(window);
  user.sendRegistered(window, 17);
  EXPECT_EQ(input(), "<c main><M 17>");
}

TEST_F(Input, PositionsAreThoseOfThePaneUnderThePointer) {
  // The pane covers the upper right quarter, pixels 200 to 399 across and 0 to 149 down. Pixel
  // (210, 100) is therefore 210 - 200 = 10 and 149 - 100 = 49 within it.
  showPixels(openPane("pane", "ll=(50,50):ur=(100,100):border=-1"));
  input();
  user.move(window, {210, 100});
  EXPECT_EQ(input(), "<e pane><t 10,49>");
  user.move(window, {20, 100});
  EXPECT_EQ(input(), "<e main><t 20,199>");

  // Without tracking the same pixel is measured in the main view, 299 - 100 = 199, and no pane is
  // reported as entered.
  vddSetPaneTracking(false);
  user.move(window, {210, 100});
  EXPECT_EQ(input(), "<t 210,199>");
}

TEST_F(Input, NothingIsLostWhileNobodyReads) {
  for (int count = 0; count < 2000; ++count) user.tap(KEY_F1);
  user.tap(KEY_TAB);
  winPumpMessages(false);
  // The interrupt handler runs while messages are pumped, before anything has read the 2000 keys
  // ahead of Tab.
  EXPECT_EQ(interrupts, 1);
  for (int size = 100; size < 400; ++size) user.resize(window, size, 100);
  winPumpMessages(false);

  const std::string text = input();
  // Each F1 gives one k and one t, and what the resizes add holds neither letter, so the counts
  // show that no key was dropped.
  EXPECT_EQ(std::ranges::count(text, 'k'), 2000);
  EXPECT_EQ(std::ranges::count(text, 't'), 2000);
  EXPECT_EQ(stateOf(view).areaA.width, 399);

  // The input was emptied above, so 4095 characters just fit and a single one more is fatal.
  vddPushInput(std::string(4095, 'a'));
  EXPECT_TRUE(begins(logOf([] { EXPECT_THROW(vddPushInput("b"), failure_t); }), "DPX : FATAL typeahead"));
}

TEST_F(Input, EventsComeByPriorityAndEndAWait) {
  dpxNotifyEvent(6, 0);
  // A higher priority is fetched first and equal ones in the order they were posted: 2 (9), then 3
  // and 4 (5), then 5 (1). The plain event 6 comes after them, and the priority event 1 overtakes
  // all of these though it is posted last.
  for (const auto& [type, priority] : {std::pair{3, 5}, {2, 9}, {4, 5}, {5, 1}})
    dpxNotifyRangeEvent(type, 0, priority);
  EXPECT_EQ(vpeekc(view), -1);
  dpxNotifyPriorityEvent(1, 0);
  int type = 0, value = 0;
  for (int expected = 1; expected <= 6; ++expected) {
    EXPECT_EQ(vfgets(9, view), "\033x\n");
    EXPECT_TRUE(dpxGetEvent(type, value));
    EXPECT_EQ(type, expected);
  }
  EXPECT_FALSE(dpxPeekEvent(type, value));

  for (int event = 0; event < 63; ++event) dpxNotifyPriorityEvent(event, 0);
  EXPECT_EQ(logOf([] { dpxNotifyPriorityEvent(63, 0); }), "DPX : FATAL Priority event buffer overrun\n");
  // The 63 events that fit leave three bytes each, an escape, x and a newline. The refused one
  // leaves none.
  EXPECT_EQ(vddReadInput(1000).size(), 63 * 3u);
  while (dpxPeekEvent(type, value)) dpxGetEvent(type, value);
  EXPECT_EQ(type, 0);

  // With nothing queued vgetc has to wait, and the key typed by the idle hook is what ends the
  // wait.
  user.whenIdle = [&](bool) { user.type("z"); };
  EXPECT_EQ(vgetc(view), 'z');
}

TEST_F(Input, PointsSnap) {
  // Halves round away from zero, so 15 becomes 20 and -15 becomes -20. Rounding is relative to the
  // reference: from 3, the 8 is 5 away and goes to 13. An equal pair goes vertical in the
  // orthogonal mode. The octagonal mode takes the diagonal only when the shorter side is more than
  // half the longer: 60 of 100 does, 50 does not.
  const struct {
    snap_mode_t mode;
    point_t reference, point, snapped;
  } cases[] = {
      {SNAP_GRID, {}, {14, 15}, {10, 20}},         {SNAP_GRID, {}, {-14, -15}, {-10, -20}},
      {SNAP_GRID, {3, 3}, {8, 7}, {13, 3}},        {SNAP_HORIZONTAL, {}, {137, 80}, {140, 0}},
      {SNAP_DIAGONAL, {}, {33, -10}, {33, -33}},   {SNAP_ORTHOGONAL, {}, {44, -44}, {0, -40}},
      {SNAP_OCTAGONAL, {}, {100, 60}, {100, 100}}, {SNAP_OCTAGONAL, {}, {100, 50}, {100, 0}},
      {SNAP_OCTAGONAL, {}, {100, 200}, {0, 200}},
  };
  ginSGStep({10, 10});
  // Each row is copied because ginSnapPoint changes the point in place.
  for (auto row : cases) {
    ginSMType(row.mode);
    ginSetCurrentGridRef(row.reference);
    ginSnapPoint(row.point);
    EXPECT_EQ(row.point, row.snapped) << row.point.x << ',' << row.point.y;
  }
  point_t outside{-40, 120};
  EXPECT_TRUE(ginClampToGridArea(outside, {-25, 0}, {0, 95}));
  // The limits -25 and 95 lie between grid points, and the point ends on -30 and 100.
  EXPECT_EQ(outside, (point_t{-30, 100}));
  EXPECT_EQ(logOf([] { ginSMType(6); }), "DPX: ERROR - Invalid cursor mode :      6 (modegrid/ginSMType)\n");
}

TEST_F(Input, CursorKeysStepThePointerOverTheGrid) {
  // With a step of 20 the pointer lands on grid points, so 95 goes to 100 and Up also pulls 103
  // back to 100. A step of 3 moves by just 3 pixels and leaves the other coordinate alone. At the
  // window's edge the pointer stays, and a step wider than the window moves it one pixel.
  const struct {
    int step, key;
    pixel_t from, to;
  } cases[] = {
      {20, KEY_RIGHT, {95, 199}, {100, 199}}, {20, KEY_RIGHT, {100, 199}, {120, 199}},
      {20, KEY_UP, {103, 199}, {100, 179}},   {20, KEY_LEFT, {0, 199}, {0, 199}},
      {3, KEY_LEFT, {99, 100}, {96, 100}},    {1, KEY_DOWN, {50, 50}, {50, 51}},
      {900, KEY_LEFT, {50, 50}, {49, 50}},
  };
  ginSetCursorKeyCallBack(view, [] { return true; });
  for (const auto& row : cases) {
    ginSetGridStep(view, {row.step, row.step});
    user.move(window, row.from);
    tap(row.key);
    EXPECT_EQ(pointerIn(window), row.to)
        << row.step << ": " << pointerIn(window).x << ',' << pointerIn(window).y;
  }
}

TEST_F(Input, TheEdgeOfTheWindowPans) {
  order_list_t zone;
  // The operands act as percentages: 5 of 400 pixels makes an edge zone of 20, and 25 moves the
  // reported position by 100, from 20 to 120.
  zone.entry(SETPANOP).operand(5).operand(25);
  write(view, zone);
  user.move(window, {21, 150});
  EXPECT_EQ(input(), "<t 21,149>");
  user.move(window, {20, 150});
  EXPECT_EQ(input(), "<t 20,149><fv><t 120,149>");

  order_list_t everywhere;
  // Zones of 60 percent overlap. Row 150 lies in both the upper and the lower one, yet only x
  // changes.
  everywhere.entry(SETPANOP).operand(60).operand(25);
  write(view, everywhere);
  user.move(window, {30, 150});
  EXPECT_EQ(input(), "<t 30,149><fv><t 130,149>");
}

TEST_F(Input, TheBusyPointerCanBeForced) {
  vddForceBusyCursor(true);
  // The view's own request to drop the busy shape has no effect while it is forced, but it counts
  // once the force is lifted.
  vsetBusyCursor(view, false);
  EXPECT_EQ(user.cursorShape(), cursor_shape_t::wait);
  vddForceBusyCursor(false);
  EXPECT_EQ(user.cursorShape(), cursor_shape_t::arrow);
}

}  // namespace
