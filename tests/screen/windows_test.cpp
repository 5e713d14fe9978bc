/*
 * Plays a user against the window layer, on a screen kept in memory and on an X server, and
 * compares the messages that the windows hear. Window callbacks append each message as a short
 * line to the fixture's list; expectMessages() dispatches until enough have come, compares and
 * empties the list, so that the next step starts afresh. sit() holds a sequence shared by both
 * kinds of screen. A server is local to its test's body and is gone before the fixture's
 * destructor runs, so the X tests call closeScreen() themselves at their end.
 */
#include "screen/windows.h"

#include <ctime>
#include <gtest/gtest.h>
#include <utility>

#include "runtime/failures/failure.h"
#include "screen/memory_screen.h"
#include "screen/painter.h"
#include "support/x_server.h"

// After the test framework, whose names the macros of these would spoil.
#include <X11/Xutil.h>

namespace kavit::screen {
namespace {

using lines_t = std::vector<std::string>;

// The names stand in the order of message_kind_t, and kinds up to double_click carry a position. A
// value of 0 is not written, so "a show 1" tells of a window shown and a bare "a show" of one
// hidden.
std::string describe(const message_t& message) {
  const char* const names[] = {"move", "down", "up",    "double",  "key",   "release",    "char",  "paint",
                               "size", "show", "close", "destroy", "timer", "registered", "posted"};
  std::string text = names[int(message.kind)];
  if (message.kind <= message_kind_t::double_click)
    text += " " + std::to_string(message.position.x) + "," + std::to_string(message.position.y);
  if (message.button == button_t::right) text += " right";
  if (message.value) text += " " + std::to_string(message.value);
  return text + (message.extended ? " extended" : "") + (message.modifiers.control ? " control" : "");
}

class Windows : public testing::Test {
 protected:
  ~Windows() override { closeScreen(); }

  window_id_t open(const std::string& name, pixel_box_t box) {
    return openWindow({.box = box, .title = name}, [this, name](const message_t& message) {
      heard_.push_back(name + " " + describe(message));
    });
  }

  // A real server takes its time.
  void expectMessages(const lines_t& expected) {
    dispatchWaitingMessages();
    // Waiting stops once enough messages have come or none came in time. A surplus message from
    // the same dispatch still fails the comparison.
    while (heard_.size() < expected.size() && waitForMessage(20000) != wait_result_t::timed_out)
      dispatchWaitingMessages();
    EXPECT_EQ(std::exchange(heard_, {}), expected);
  }

  // The same sitting for both kinds of screen; each step is played by its hands.
  void sit(const std::function<void(int step)>& play) {
    first_ = open("a", {0, 0, 200, 100});
    second_ = open("b", {300, 0, 50, 50});
    showWindow(first_);
    showWindow(second_);
    expectMessages({"a show 1", "b show 1", "a paint", "b paint"});
    // The box given to openWindow() places the frame but sizes the inside: 200 by 100 gets 7 more
    // across and 25 more down. The inside starts at (4,22), so the X test moves the pointer to
    // (14,42) to hit (10,20).
    EXPECT_EQ(frameBoxOf(first_), (pixel_box_t{0, 0, 207, 125}));
    paintSample();
    syncScreen();

    // F10 is pressed in the second step but leaves no message. Control with Z comes as character
    // 90 - 64 = 26, and the release of Control itself no longer carries the modifier.
    const lines_t steps[] = {
        {"a move 10,20", "a down 10,20", "a up 10,20", "a double 10,20", "a up 10,20"},
        {"a key 65", "a char 97", "a release 65", "a key 37 extended", "a release 37 extended"},
        {"a key 17 control", "a key 90 control", "a char 26 control", "a release 90 control", "a release 17"},
        {"b move 5,5", "b down 5,5 right", "b up 5,5 right"},
        {"b size", "b paint"},
        {"b registered 7", "b close"},
    };
    for (int step = 0; step < int(std::size(steps)); ++step) {
      play(step);
      expectMessages(steps[step]);
    }
    // A close message only asks: the window is still there, in its new size, until closeWindow()
    // is called.
    EXPECT_EQ(surfaceOf(second_)->box(), (pixel_box_t{0, 0, 80, 60}));
    EXPECT_EQ(pointerIn(second_), (pixel_t{5, 5}));
    closeWindow(second_);
    expectMessages({"b destroy"});
  }

  void paintSample() {
    setColourTable({rgb_t{10, 20, 30}, {255, 0, 0}, {1, 200, 99}});
    painter_t painter{.target = surfaceOf(first_), .ink = 1};
    painter.drawLine({0, 0}, {200, 100});
    painter.drawBox({5, 5, 190, 90});
    painter.fillPolygon(std::vector<pixel_t>{{20, 80}, {60, 10}, {90, 70}});
    painter.ink = 2;
    painter.fill = fill_t::hatch;
    painter.fillEllipse({100, 10, 80, 50});
    painter.drawText({100, 90}, "Text");
  }

  window_id_t first_ = NO_WINDOW, second_ = NO_WINDOW;
  lines_t heard_;
};

TEST_F(Windows, ASittingInMemory) {
  memory_screen_t user;
  sit([&](int step) {
    if (step == 0) user.doubleClick(first_, {10, 20});
    if (step == 1) user.type("a"), user.tap(KEY_F10), user.tap(KEY_LEFT);
    if (step == 2) user.keyDown(KEY_CONTROL), user.tap('Z'), user.keyUp(KEY_CONTROL);
    if (step == 3) user.click(second_, {5, 5}, button_t::right);
    if (step == 4) user.resize(second_, 80, 60);
    if (step == 5) user.sendRegistered(second_, 7), user.askToClose(second_);
  });
}

void sendClientMessage(Display* display, Window window, const char* name, long number) {
  // The fields are type, serial, sent flag, display, window, message type and format. With
  // NoEventMask the server delivers to the client that created the window, although another
  // connection sends the event.
  XEvent event{.xclient = {ClientMessage, 0, True, display, window, XInternAtom(display, name, False), 32}};
  event.xclient.data.l[0] = number;
  XSendEvent(display, window, False, NoEventMask, &event);
  XSync(display, False);
}

TEST_F(Windows, TheSameSittingOnAnXServer) {
  const x_server_t server;
  ASSERT_TRUE(openScreen(server.name()));
  registerMessage("Greeting");
  Display* other = XOpenDisplay(server.name().c_str());
  sit([&](int step) {
    const Window second = nativeNumberOf(second_);
    if (step == 0) server.user("mousemove 14 42 click --repeat 2 --delay 1 1");
    if (step == 1) server.user("key a F10 Left");
    if (step == 2) server.user("keydown Control_L key z keyup Control_L");
    if (step == 3) server.user("mousemove 309 27 click 3");
    if (step == 4) server.user("windowsize " + std::to_string(second) + " 80 60");
    if (step != 5) return;
    sendClientMessage(other, second, "Greeting", 7);
    sendClientMessage(other, second, "WM_PROTOCOLS", XInternAtom(other, "WM_DELETE_WINDOW", False));
  });

  syncScreen();
  XImage* image = XGetImage(other, nativeNumberOf(first_), 0, 0, 200, 100, AllPlanes, ZPixmap);
  int wrong = 0;
  for (int y = 0; y < 100; ++y)
    for (int x = 0; x < 200; ++x) {
      const rgb_t colour = colourTable()[surfaceOf(first_)->at(x, y)];
      // Relies on a visual that packs eight bits each of red, green and blue into a pixel.
      wrong += XGetPixel(image, x, y) != uint32_t(colour.r << 16 | colour.g << 8 | colour.b);
    }
  EXPECT_EQ(wrong, 0);
  XDestroyImage(image);

  const window_id_t adopted = [&] {
    const Window foreign = XCreateSimpleWindow(other, DefaultRootWindow(other), 500, 500, 33, 44, 0, 0, 0);
    // The window must exist on the server before adoptWindow() asks for it over a connection of
    // its own.
    XSync(other, False);
    return adoptWindow(foreign, {});
  }();
  EXPECT_EQ(surfaceOf(adopted)->box(), (pixel_box_t{0, 0, 33, 44}));
  EXPECT_EQ(adoptWindow(0x7654321, {}), NO_WINDOW);
  XCloseDisplay(other);
  closeScreen();
}

TEST_F(Windows, ADisplayWithAPaletteHasTheColoursUntilItIsFull) {
  const x_server_t server("640x480x8");
  ASSERT_TRUE(openScreen(server.name()));
  const window_id_t window = open("a", {0, 0, 50, 50});
  showWindow(window);
  expectMessages({"a show 1", "a paint"});
  Display* other = XOpenDisplay(server.name().c_str());
  const Colormap palette = DefaultColormap(other, DefaultScreen(other));
  const auto shown = [&](rgb_t background) {
    setColourTable({background});
    syncScreen();
    // Nothing is painted at (9,9), so it shows the background. On this display a pixel is a
    // palette index, which XQueryColor() turns into 16-bit channels; the shifts below keep their
    // upper eight bits.
    XImage* image = XGetImage(other, nativeNumberOf(window), 9, 9, 1, 1, AllPlanes, ZPixmap);
    XColor colour{.pixel = XGetPixel(image, 0, 0)};
    XDestroyImage(image);
    XQueryColor(other, palette, &colour);
    return rgb_t{uint8_t(colour.red >> 8), uint8_t(colour.green >> 8), uint8_t(colour.blue >> 8)};
  };
  EXPECT_EQ(shown({1, 200, 99}), (rgb_t{1, 200, 99}));

  // Takes private cells one by one until the palette has none left. The colour already in use is
  // still shown exactly, while of the new ones the light falls back to white and the dark to
  // black.
  for (unsigned long taken; XAllocColorCells(other, palette, False, nullptr, 0, &taken, 1);) continue;
  EXPECT_EQ(shown({1, 200, 99}), (rgb_t{1, 200, 99}));
  EXPECT_EQ(shown({250, 200, 99}), (rgb_t{255, 255, 255}));
  EXPECT_EQ(shown({90, 0, 99}), (rgb_t{0, 0, 0}));
  XCloseDisplay(other);
  closeScreen();
}

TEST_F(Windows, AWaitingProgramSleepsAndALostDisplayIsAFailure) {
  x_server_t server;
  ASSERT_TRUE(openScreen(server.name()));
  showWindow(open("a", {0, 0, 50, 50}));
  expectMessages({"a show 1", "a paint"});
  const std::clock_t before = std::clock();
  EXPECT_EQ(waitForMessage(400), wait_result_t::timed_out);
  // std::clock() counts processor time, so a sleeping wait costs next to nothing, while a busy
  // loop would pass this limit of a twentieth of a second.
  EXPECT_LT(std::clock() - before, CLOCKS_PER_SEC / 20);

  server.end();
  EXPECT_THROW(waitForMessage(20000), failure_t);
  closeScreen();
  EXPECT_FALSE(openScreen(":65000"));
}

TEST_F(Windows, NeitherAMissingManagerNorAnotherProgramTakesAWindowAway) {
  const x_server_t server;
  ASSERT_TRUE(openScreen(server.name()));
  const window_id_t window = open("a", {0, 0, 50, 50});
  showWindow(window);
  expectMessages({"a show 1", "a paint"});
  syncScreen();
  iconifyWindow(window);
  expectMessages({"a show", "a show 1", "a paint"});

  Display* other = XOpenDisplay(server.name().c_str());
  XDestroyWindow(other, nativeNumberOf(window));
  XCloseDisplay(other);
  expectMessages({"a show", "a close"});
  ASSERT_NE(surfaceOf(window), nullptr);
  // The id and the surface outlive the lost native window, so the program can show it and paint
  // again.
  showWindow(window);
  painter_t{.target = surfaceOf(window), .ink = 1}.fillBox({0, 0, 50, 50});
  syncScreen();
  closeWindow(window);
  expectMessages({"a show 1", "a destroy"});
  closeScreen();
}

TEST_F(Windows, AnXServerGetsTitlesInItsOwnEncoding) {
  const x_server_t server;
  ASSERT_TRUE(openScreen(server.name()));
  const window_id_t window = open("a", {0, 0, 50, 50});
  setWindowTitle(window,
                 "Pr\xC3\xBC"
                 "fung");
  syncScreen();
  Display* other = XOpenDisplay(server.name().c_str());
  char* title = nullptr;
  XFetchName(other, nativeNumberOf(window), &title);
  EXPECT_STREQ(title,
               "Pr\xFC"
               "fung");
  XFree(title);
  XCloseDisplay(other);
  closeScreen();
}

TEST_F(Windows, InputComesBeforePaintsAndTimersAndMovesCollapse) {
  memory_screen_t user;
  const window_id_t window = open("a", {0, 0, 50, 50});
  startTimer(window, 3, 100);
  user.advanceClock(250);
  showWindow(window);
  user.move(window, {1, 1});
  user.move(window, {2, 2});
  // A posted message keeps the moves around it apart: (1,1) and (2,2) merge into one, (3,3) stays
  // on its own.
  postMessage({.window = window, .value = 9});
  user.move(window, {3, 3});
  expectMessages({"a show 1", "a move 2,2", "a posted 9", "a move 3,3", "a paint", "a timer 3"});

  EXPECT_EQ(waitForMessage(), wait_result_t::message);
  // Two periods of 100 had passed by 250, yet one tick was heard. The next is due 100 after that
  // one was taken, at 350 and not at 300.
  EXPECT_EQ(screenTime(), 350);
  // Also drops the tick that is already waiting, so it is missing from the next list.
  stopTimer(window, 3);
  // The pointer rests at (3,3) in a, which is (2,2) in a window placed one pixel further right and
  // down. Covering and uncovering therefore bring moves though the user does nothing.
  const window_id_t cover = open("b", {1, 1, 50, 50});
  showWindow(cover);
  expectMessages({"b show 1", "b move 2,2", "b paint"});
  closeWindow(cover);
  expectMessages({"b destroy", "a move 3,3"});
}

TEST_F(Windows, AWaitEndsForADescriptorASignalAndAWindowThatShrinks) {
  memory_screen_t user;
  int ends[2];
  ASSERT_EQ(::pipe(ends), 0);
  // The handler unwatches its own descriptor. Closing the writing end is what makes the reading
  // end ready.
  watchDescriptor(ends[0], [&] { unwatchDescriptor(ends[0]); });
  EXPECT_EQ(waitForMessage(10), wait_result_t::timed_out);
  ::close(ends[1]);
  EXPECT_EQ(waitForMessage(), wait_result_t::descriptor);
  ::close(ends[0]);
  wakeFromSignal();
  EXPECT_EQ(waitForMessage(), wait_result_t::woken);
  // The capture opens the window once, when the hook is made, not each time it runs.
  user.whenIdle = [&, window = open("a", {0, 0, 50, 50})](bool) { user.resize(window, 20, 20); };
  EXPECT_EQ(waitForMessage(), wait_result_t::woken);
  user.whenIdle = {};
  // With the hook gone, no time limit and nothing waiting, a wait on a memory screen could not
  // end, so it throws.
  EXPECT_THROW(waitForMessage(), failure_t);
}

}  // namespace
}  // namespace kavit::screen
