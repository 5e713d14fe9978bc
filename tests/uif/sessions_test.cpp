// Whatever a user and an application do to a window with panes, bars and menus, in the end it shows what a
// full redraw shows.
#include <random>

#include "device/viewports/view_control.h"
#include "screen/keys.h"
#include "support/test_seed.h"
#include "uif/menus/cascade.h"
#include "widgets/widgets.h"

#include "board_window.h"

namespace kavit {
namespace {

constexpr UIFmenuId_t SESSION_MENU = 7;
// Lies outside the 3 to 6 that act picks from, so only changePane makes or destroys it.
constexpr UIFwindowId_t DUPLICATE = 8;

// Plays one random session on a window of its own. The constructor builds the window, pane and
// menu, act() does one random deed, and picture() and redrawn() give the two surfaces to compare.
// It borrows the fixture but is created as a plain object, so it calls SetUp itself.
class session_t : public board_window_t {
 public:
  explicit session_t(unsigned seed) : random_(testSeed(seed)) {
    SetUp();
    UIFcreateMenu(SESSION_MENU, 100);
    UIFaddMenuItem(SESSION_MENU, 100, 110, "Menu", 0, UIF_ADD_LAST);
    for (int item = 111; item < 116; ++item)
      UIFaddMenuItem(SESSION_MENU, 110, item, "An item", 0, UIF_ADD_LAST);
    UIFsetTopBar(SESSION_MENU, 100, WINDOW);
    openPane(true, WORLD_OF_PANES);
    paint(PANE);
    UIFupdateWindow(PANE);
  }
  // Needed only because testing::Test leaves it pure virtual; nothing calls it here.
  void TestBody() override {}

  // Open menus are closed first, as they would hide what lies beneath. The second settle lets the
  // window finish what the closing causes. The result is a copy, which a later redraw does not
  // touch.
  screen::surface_t picture() {
    user.settle();
    uif::UIFcloseMenus(0, true);
    user.settle();
    return user.surfaceOf(viewportOf(WINDOW));
  }
  screen::surface_t redrawn() {
    screen::surface_t& surface = user.surfaceOf(viewportOf(WINDOW));
    // Writes over the real surface, so a place that the redraw does not reach keeps this colour
    // and shows up as a difference.
    for (int y = 0; y < surface.height(); ++y) std::fill_n(surface.row(y), surface.width(), UNDRAWN);
    for (const view_id stream : uif::registeredViewports()) vredrawViewport(stream, false);
    return picture();
  }

  void act() {
    // Two times in three the deed goes to PANE, which always exists at the start. The number in id
    // may belong to no pane at the moment; the calls then fail and their results are ignored.
    const UIFwindowId_t id = pick(3, 6), any = pick(0, 2) ? PANE : id;
    switch (pick(0, 3)) {
      case 0:
        return changePane(id);
      case 1:
        return changeView(any);
      case 2:
        return drawAnew(any);
      default:
        return useWindow(any);
    }
  }

 private:
  static constexpr UIFrect_t WORLD_OF_PANES = {{-20000, 20000}, {20000, -20000}};
  // None of the colours 1 to 15 that paint uses.
  static constexpr screen::colour_t UNDRAWN = 77;

  // Both ends are included: pick(3, 6) is 3 plus a remainder of 0 to 3. high must not be below
  // low.
  int pick(int low, int high) { return low + static_cast<int>(random_() % unsigned(high - low + 1)); }
  UIFrect_t someRect(UIFpoint_t corner) {
    // The corner is the top left one and y grows upwards, so the rectangle extends to the right
    // and down, by at least 1.
    return {corner, {corner.x + pick(1, 9000), corner.y - pick(1, 9000)}};
  }

  static void paint(UIFwindowId_t id) {
    // Draws from the window and constants alone, with nothing random. Two redraws must give the
    // same picture, or the comparison would mean nothing.
    UIFsetWindowAction(id, UIF_UPDATE, [](UIFwindowId_t window) {
      for (int i = 0; i < 40; ++i) {
        const int at = -20000 + 1000 * i;
        const UIFpoint_t corners[] = {{at, at + 100}, {at + 1710, at + 333}, {at + 800, at + 1900}};
        UIFsetColour(window, 1 + i % 15);
        // Even rounds draw thin lines and odd ones wide ones: 0 for i = 2, 21 for i = 3. The width
        // goes back to 0 below for the second line.
        UIFsetLineWidth(window, i % 2 * i * 7);
        UIFdrawLine(window, {at - 3000 + i * 71, at + 2500}, {at + 5000, at - 3000 + 177 * i});
        UIFsetLineWidth(window, 0);
        UIFdrawLine(window, {at + i * 171, -20000}, {-at, 20000});
        UIFdrawCircle(window, {at + 711, -at}, 300 + 67 * i, i % 2);
        UIFdrawPolygon(window, corners, true, i % 3 == 0);
      }
      return 1;
    });
  }

  // The first two take room from the pane that they lie in; the others float.
  void changePane(UIFwindowId_t id) {
    const bool docked = id < 5;
    const int x = pick(0, 200), y = pick(0, 150), length = pick(80, 150);
    // A floating pane gets a box anywhere near the corner, and a docked one a strip along the top
    // or down the left side.
    const UIFrect_t pixels = !docked      ? UIFrect_t{{x, y}, {x + length, y + pick(80, 150)}}
                             : pick(0, 1) ? UIFrect_t{{0, 0}, {600, length}}
                                          : UIFrect_t{{0, 0}, {length, 400}};
    // Opening has two of the seven cases, so that panes appear more often than they are destroyed.
    switch (pick(0, 6)) {
      case 0:
      case 1:
        return openPaneAt(id, docked ? PANE : WINDOW, pixels);
      case 2:
        return void(UIFsetWindowDimensions(id, pixels));
      case 3:
        return void(pick(0, 1) ? UIFhideWindow(id) : UIFshowWindow(id));
      case 4:
        return void(UIFdestroyWindow(id));
      case 5:
        return void(UIFpopWindowToFront(id));
      default:
        // The same case makes the duplicate and removes it, depending on whether it is there.
        if (UIFfindWindow(DUPLICATE)) return void(UIFdestroyWindow(DUPLICATE));
        UIFduplicatePane(DUPLICATE, PANE, std::nullopt, true);
        place(DUPLICATE, pixels, WORLD_OF_PANES);
    }
  }
  void openPaneAt(UIFwindowId_t id, UIFwindowId_t parent, UIFrect_t pixels) {
    // A pane that is already open is left as it is, so the deed does nothing.
    if (UIFfindWindow(id)) return;
    UIFcreatePane(id, parent, pick(0, 1) ? UIFtitle_t("Pane") : std::nullopt, true);
    const UIFaction_t standard = UIFaction_t::standard();
    if (pick(0, 1)) UIFaddScrollBars(id, standard, standard, standard, true);
    paint(id);
    // Comes last, when the pane already has its bars and its drawing action.
    place(id, pixels, WORLD_OF_PANES);
  }

  void changeView(UIFwindowId_t id) {
    // Picked before the switch, so it uses up random numbers even in the cases that ignore it.
    UIFrect_t view = someRect({pick(-9000, 9000), pick(-9000, 9000)});
    switch (pick(0, 6)) {
      case 0:
        // Relies on the scroll codes from the first to the second having consecutive values; the
        // zoom codes below need the same.
        return void(UIFscroll(id, pick(UIF_PAGE_UP, UIF_STEP_RIGHT), 0, 0));
      case 1:
        return void(UIFscroll(id, pick(UIF_SCROLL_DOWN_BY, UIF_SCROLL_RIGHT_BY), pick(0, 3000), 0));
      case 2:
        return void(UIFzoom(id, pick(UIF_ZOOM_IN, UIF_ZOOM_OUT)));
      case 3:
        return void(UIFsetWindowView(id, view));
      case 4:
        // Runs from 2 down to 1/30; pick(1, 60) is never 0.
        return void(UIFsetWindowScale(id, 2.0 / pick(1, 60)));
      case 5:
        return void(UIFpanWindow(id, pick(-2000, 2000), pick(-2000, 2000)));
      default:
        return void(UIFsetWorldArea(id, someRect({pick(-20000, 0), pick(0, 20000)})));
    }
  }

  void drawAnew(UIFwindowId_t id) {
    switch (pick(0, 3)) {
      case 0:
        // Starts at the top left corner of the view, so that part of the rectangle is in sight.
        return void(UIFupdateRect(id, someRect(viewOf(id).topL)));
      case 1:
        return void(UIFscrollBars(id, pick(0, 1), pick(0, 1), pick(0, 1)));
      case 2:
        return void(UIFsetWindowTitle(id, pick(0, 1) ? "A long new title" : "x"));
      default:
        // Grid 1 is shared by all panes, so a new spacing also concerns those that show it
        // already.
        UIFsetGrid(1, pick(1, 30) * 10, pick(1, 30) * 10, {pick(0, 99), 0});
        return void(UIFshowWindowGrid(id, pick(0, 1) ? 1 : UIF_NONE, 14));
    }
  }

  void useWindow(UIFwindowId_t id) {
    switch (pick(0, 4)) {
      case 0:
        return user.resize(viewportOf(WINDOW), pick(500, 900), pick(400, 700));
      case 1:
        // The menu stays open for the deeds that follow, which then draw and move things beneath
        // it.
        return void(UIFpopUpMenu(SESSION_MENU, 110, id, {1000, 1000}, UIF_NONE));
      case 2:
        user.click(viewportOf(UIFrecordClass::topBar), {20, 10});
        if (const view_id menu = viewportOf(UIFrecordClass::menu)) user.move(menu, placeIn(menu));
        return;
      case 3:
        return dragAlongBar(id, pick(0, 1));
      default:
        // The view keys go to the window with the pointer, so it is put into PANE first, whatever
        // id was picked.
        user.move(viewportOf(PANE), viewOf(PANE).topL);
        return user.tap(pick(0, 1) ? screen::KEY_PAGE_DOWN : screen::KEY_INSERT);
    }
  }
  void dragAlongBar(UIFwindowId_t id, bool vertical) {
    const UIFwindow_t* window = UIFfindWindow(id);
    const view_id bar = window ? window->bar(vertical).viewport : 0;
    // There is nothing to drag if the window does not exist or has no bar in that direction.
    if (!bar) return;
    const point_t from = placeIn(bar), to = placeIn(bar);
    user.drag(bar, from, to, pick(0, 2) ? screen::button_t::left : screen::button_t::middle);
  }
  point_t placeIn(view_id widget) {
    const box_t box = dtlGetDialogWindow(widget);
    // x is picked in a statement of its own before y, which fixes the order of the two random
    // numbers.
    const int x = pick(box.ll.x, box.ur.x);
    return {x, pick(box.ll.y, box.ur.y)};
  }

  // One generator serves the whole session, so a pick added or removed anywhere changes all later
  // deeds of the same seed.
  std::mt19937 random_;
};

int numberFrom(const char* variable, int otherwise) {
  const char* value = std::getenv(variable);
  // A value that is not a number counts as 0, and with 0 sessions the loop below does not run at
  // all.
  return value ? std::atoi(value) : otherwise;
}

// KAVIT_SESSIONS and KAVIT_DEEDS make it more of them, or longer ones.
TEST(Sessions, EndWithThePictureOfAFullRedraw) {
  const int sessions = numberFrom("KAVIT_SESSIONS", 60);
  for (int seed = 1; seed <= sessions; ++seed) {
    session_t session(seed);
    for (int step = numberFrom("KAVIT_DEEDS", 20); step > 0; --step) session.act();
    // The order matters: redrawn() wipes the surface that picture() has to copy first.
    const screen::surface_t shown = session.picture(), fresh = session.redrawn();
    if (shown == fresh) continue;
    // Does not end the test, so the remaining seeds are still tried.
    ADD_FAILURE() << "session " << seed;
    keepPicture("session", shown);
    keepPicture("session_redrawn", fresh);
  }
}

}  // namespace
}  // namespace kavit
