/*
 * Lets the library draw into a window that another connection to the X server has created, and
 * checks that this window survives UIFquit. The host maps its window and syncs before the guest
 * takes it over by its id; the guest then draws from its update action when events are flushed.
 */
#include <cstdlib>
#include <gtest/gtest.h>

#include "support/test_user.h"
#include "support/x_server.h"

// After the test framework, whose names the macros of these would spoil.
#include <X11/Xlib.h>

namespace kavit {
namespace {

TEST(ForeignWindows, AreDrawnIntoAndOutliveTheirGuest) {
  constexpr UIFwindowId_t GUEST = 1;
  constexpr int GREEN = 2;
  const x_server_t server;
  Display* const host = XOpenDisplay(server.name().c_str());
  const Window foreign = XCreateSimpleWindow(host, DefaultRootWindow(host), 50, 50, 500, 400, 0, 0, 0);
  XMapWindow(host, foreign);
  XSync(host, False);

  // Set before UIFinit runs.
  setenv("vmr_programs", programsDirectory().c_str(), 1);
  ASSERT_TRUE(screen::openScreen(server.name()));
  int argc = 0;
  UIFinit("Test", "", "", argc, nullptr);
  UIFcreateWindow(GUEST, UIF_NONE, 0, "Guest", UIF_NONE, "");
  UIFinitWindow(GUEST, true, false, false, false, UIF_POINTER_CURSOR, true, false, true, true);
  UIFsetWindowAction(GUEST, UIF_UPDATE, [] {
    UIFsetColour(GUEST, GREEN);
    return UIFdrawRectangle(GUEST, {{1000, 3000}, {2000, 2000}}, true);
  });
  UIFrect_t view = {{0, 4000}, {4000, 0}};
  // An id that belongs to no window is refused, and the guest can still take the real one
  // afterwards.
  EXPECT_EQ(UIFuseWindow(GUEST, foreign + 99, {}, view), UIF_FAILED_TO_OPEN);
  ASSERT_EQ(UIFuseWindow(GUEST, foreign, {}, view), UIF_OK);
  UIFflushEvents();

  uint32_t xid = 0;
  int width = 0, height = 0;
  UIFidToXid(GUEST, xid);
  UIFgetWindowSize(GUEST, width, height);
  EXPECT_EQ(xid, foreign);
  EXPECT_EQ(width, 500);
  EXPECT_EQ(screen_user_t::colourAt(viewportOf(GUEST), {1500, 2500}), GREEN);
  UIFquit();

  XWindowAttributes attributes;
  // Asked over the host's own connection, which outlasts UIFquit.
  EXPECT_TRUE(XGetWindowAttributes(host, foreign, &attributes));
  XCloseDisplay(host);
}

}  // namespace
}  // namespace kavit
