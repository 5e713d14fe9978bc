// Whatever a user and an application do to a window with panes, bars and menus, in the end it shows what a
// full redraw shows.
#include <random>

#include "device/viewports/view_control.h"
#include "screen/keys.h"
#include "uif/menus/cascade.h"
#include "widgets/widgets.h"

#include "board_window.h"

namespace kavit {
namespace {

constexpr UIFmenuId_t SESSION_MENU = 7;

class session_t : public board_window_t {
 public:
  explicit session_t(unsigned seed) : random_(seed) {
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
  void TestBody() override {}

  screen::surface_t picture() {
    user.settle();
    uif::UIFcloseMenus(0, true);
    user.settle();
    return user.surfaceOf(viewportOf(WINDOW));
  }
  screen::surface_t redrawn() {
    for (const view_id stream : uif::registeredViewports()) vredrawViewport(stream, false);
    return picture();
  }

  // Panes in a pane take room from it; those in the window float.
  void act() {
    const bool docked = pick(0, 1);
    const UIFwindowId_t id = docked ? pick(3, 4) : pick(5, 6), any = pick(0, 2) ? PANE : id;
    const int x = pick(0, 200), y = pick(0, 150), length = pick(30, 150);
    const UIFrect_t place = !docked      ? UIFrect_t{{x, y}, {x + length, y + pick(30, 150)}}
                            : pick(0, 1) ? UIFrect_t{{0, 0}, {600, length}}
                                         : UIFrect_t{{0, 0}, {length, 400}};
    switch (pick(0, 11)) {
      case 0:
      case 1:
        return openPaneAt(id, docked ? PANE : WINDOW, place);
      case 2:
        return void(UIFsetWindowDimensions(id, place));
      case 3:
        return void(pick(0, 1) ? UIFhideWindow(id) : UIFshowWindow(id));
      case 4:
        return void(UIFdestroyWindow(id));
      case 5:
        return void(UIFscroll(any, pick(UIF_PAGE_UP, UIF_STEP_RIGHT), 0, 0));
      case 6:
        return void(UIFzoom(any, pick(UIF_ZOOM_IN, UIF_ZOOM_OUT)));
      case 7:
        return user.resize(viewportOf(WINDOW), pick(500, 900), pick(400, 700));
      case 8:
        return void(UIFupdateRect(any, {{0, 1000}, {1000, 0}}));
      case 9:
        return void(UIFpopUpMenu(SESSION_MENU, 110, any, {1000, 1000}, UIF_NONE));
      case 10:
        return dragAlongBar(any, pick(0, 1));
      default:
        user.move(viewportOf(PANE), viewOf(PANE).topL);
        return user.tap(pick(0, 1) ? screen::KEY_PAGE_DOWN : screen::KEY_INSERT);
    }
  }

 private:
  static constexpr UIFrect_t WORLD_OF_PANES = {{-20000, 20000}, {20000, -20000}};

  int pick(int low, int high) { return low + static_cast<int>(random_() % unsigned(high - low + 1)); }

  static void paint(UIFwindowId_t id) {
    UIFclearOnUpdate(id, true);
    UIFsetWindowAction(id, UIF_UPDATE, [](UIFwindowId_t window) {
      UIFsetColour(window, window);
      for (int at = -20000; at < 20000; at += 1000)
        UIFdrawRectangle(window, {{at, at + 700}, {at + 400, at}}, true);
      return 1;
    });
  }
  void openPaneAt(UIFwindowId_t id, UIFwindowId_t parent, UIFrect_t pixels) {
    if (UIFfindWindow(id)) return;
    UIFcreatePane(id, parent, pick(0, 1) ? UIFtitle_t("Pane") : std::nullopt, true);
    const UIFaction_t standard = UIFaction_t::standard();
    if (pick(0, 1)) UIFaddScrollBars(id, standard, standard, standard, true);
    paint(id);
    place(id, pixels, WORLD_OF_PANES);
  }
  void dragAlongBar(UIFwindowId_t id, bool vertical) {
    const UIFwindow_t* window = UIFfindWindow(id);
    const view_id bar = window ? window->bar(vertical).viewport : 0;
    if (!bar) return;
    const box_t box = dtlGetDialogWindow(bar);
    const auto anywhere = [&] { return point_t{pick(box.ll.x, box.ur.x), pick(box.ll.y, box.ur.y)}; };
    const point_t from = anywhere(), to = anywhere();
    user.drag(bar, from, to, pick(0, 2) ? screen::button_t::left : screen::button_t::middle);
  }

  std::mt19937 random_;
};

TEST(Sessions, EndWithThePictureOfAFullRedraw) {
  for (unsigned seed = 1; seed <= 16; ++seed) {
    session_t session(seed);
    for (int step = 0; step < 12; ++step) session.act();
    const screen::surface_t shown = session.picture(), fresh = session.redrawn();
    if (shown == fresh) continue;
    ADD_FAILURE() << "session " << seed;
    keepPicture("session", shown);
    keepPicture("session_redrawn", fresh);
  }
}

}  // namespace
}  // namespace kavit
